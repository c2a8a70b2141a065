/*
 * Offers the toast service as a module of its own, naming the dependencies that its factory takes.
 */
import { module } from '#client/core'
import { makeReminderToastService } from './reminder-toast-service'

export default module('tavrik.reminder.toasts').factory(
  'ReminderToastService',
  ['TavrikStore', 'ReminderService', 'AuthenticationService', 'ToastService', 'TavrikUrlService', 'globals'],
  makeReminderToastService,
)
