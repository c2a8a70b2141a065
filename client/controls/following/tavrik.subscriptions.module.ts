import { module } from '#client/core'
import { makeSubscriptionService } from './subscription-service'

export default module('tavrik.subscriptions').factory(
  'SubscriptionService',
  ['SubscriptionModelService', 'AuthenticationService', 'ToastService', 'ApplicationEventBus'],
  makeSubscriptionService,
)
