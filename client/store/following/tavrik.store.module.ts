import { module } from '#client/core'
import { makeReminderModelService } from './reminder-model'
import { makeSubscriptionModelService } from './subscription-model'

export default module('tavrik.store')
  .factory('SubscriptionModelService', ['HttpService'], makeSubscriptionModelService)
  .factory('ReminderModelService', ['HttpService'], makeReminderModelService)
