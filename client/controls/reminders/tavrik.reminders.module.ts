/** The user's reminders. Nothing is asked before the first screen can be used. */
import { afterContent, module } from '#client/core'
import type texts from '#localization/en/controls.reminders.json'
import { makeReminderService } from './reminder-service'
import { makeReminderTemplateService } from './reminder-template-service'

export default module('tavrik.reminders', { requires: ['tavrik.ui'] })
  .factory(
    'ReminderService',
    ['TavrikStore', 'ReminderModelService', 'AuthenticationService', 'ApplicationEventBus', 'TavrikUiDialogService'],
    makeReminderService,
  )
  .factory(
    'ReminderTemplateService',
    ['ReminderModelService', 'AuthenticationService', 'ApplicationEventBus', 'TavrikUiDialogService'],
    makeReminderTemplateService,
  )
  .run(['PageScope', 'Injector', 'tavrikLazyLoad'], ({ PageScope, Injector, tavrikLazyLoad }) => {
    afterContent(PageScope, () => void start().catch(console.error))
    async function start(): Promise<void> {
      Injector.get('ReminderService').init()
      await tavrikLazyLoad.load('tavrik.reminder.toasts')
      Injector.get('ReminderToastService').init()
      Injector.get('ReminderTemplateService').init()
    }
  })

declare module '#client/core' {
  interface Texts extends ReminderTexts {}
}
type ReminderTexts = typeof texts
