import { module } from '#client/core'
import { makeRecurrenceService } from './recurrence-service'

export default module('tavrik.recurrence').factory(
  'RecurrenceService',
  ['TavrikStore', 'AuthenticationService'],
  makeRecurrenceService,
)
