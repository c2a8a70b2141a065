/** The user's reminders. Nothing is asked before the first screen can be used. */
import { afterContent, module } from '#client/core'
import type texts from '#localization/en/controls.reminders.json'
import { makeReminderService } from './reminder-service'
import { makeReminderTemplateService } from './reminder-template-service'
import { makeReminderToastService } from './reminder-toast-service'

export default module('tavrik.reminders', { requires: ['tavrik.ui'] })
  .factory(
    'ReminderService',
    ['TavrikStore', 'ReminderModelService', 'AuthenticationService', 'ApplicationEventBus', 'TavrikUiDialogService'],
    makeReminderService,
  )
  .factory(
    'ReminderTemplateService',
    ['TavrikStore', 'ReminderModelService', 'AuthenticationService', 'ApplicationEventBus', 'TavrikUiDialogService'],
    makeReminderTemplateService,
  )
  // Not lazy: a script of its own can get lost on a bad line, and whoever had asked for nothing read that it failed.
  .factory(
    'ReminderToastService',
    ['TavrikStore', 'ReminderService', 'AuthenticationService', 'ToastService', 'TavrikUrlService', 'globals'],
    makeReminderToastService,
  )
  .run(['PageScope', 'Injector'], ({ PageScope, Injector }) =>
    afterContent(PageScope, () => {
      Injector.get('ReminderService').init()
      Injector.get('ReminderToastService').init()
      Injector.get('ReminderTemplateService').init()
    }),
  )

declare module '#client/core' {
  interface Texts extends ReminderTexts {}
}
type ReminderTexts = typeof texts
