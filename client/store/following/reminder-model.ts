/**
 * The person's reminders and default reminders, as the server has them. Single reminders are changed through the store.
 */
import type { OverdueReminders, Reminder, ReminderTemplate } from '#contract/reminders'
import type { RequestSender } from './subscription-model'

/**
 * Both are optional, so an empty object narrows nothing.
 */
interface Narrowed {
  listId?: number
  elementId?: number
}

/**
 * With GET and DELETE, `ask` takes one object for the placeholders and the query. With POST and
 * PUT the body comes first and the values for placeholders follow.
 */
export const makeReminderModelService = ({ HttpService: http }: RequestSender) => ({
  getRemindersForMe: () => http.ask('GET users/me/reminders') as Promise<Reminder[]>,
  // `overdue` stands after the spread, so options can't switch it off: a limit of 20 gives
  // `?limit=20&overdue=true`. The same request without it answers with a plain list of reminders,
  // hence the different casts.
  getOverdueRemindersForMe: (options: { limit?: number; skip?: number } = {}) =>
    http.ask('GET users/me/reminders', { ...options, overdue: true }) as Promise<OverdueReminders>,
  getReminder: (uuid: string) => http.ask('GET reminder/:uuid', { uuid }),
  deleteRemindersForMe: (options: Narrowed) => http.ask('DELETE users/me/reminders', options),
  markRemindersAsDoneForMe: () => http.ask('PUT users/me/reminders', { markAsDone: true }),
  getReminderTemplatesForMe: (options: Narrowed = {}) => http.ask('GET users/me/reminders/templates', options),
  // The template is spread in last, so options can't replace it.
  addReminderTemplateForMe: (
    reminderTemplate: ReminderTemplate,
    options: { createReminderForExisting?: boolean } = {},
  ) => http.ask('POST users/me/reminders/templates', { ...options, reminderTemplate }),
  // The uuid is needed twice: inside the template in the body, and to fill `:uuid` in the address.
  updateReminderTemplate: (reminderTemplate: ReminderTemplate) =>
    http.ask('PUT reminders/templates/:uuid', { reminderTemplate }, { uuid: reminderTemplate.uuid }),
  removeReminderTemplate: (uuid: string) => http.ask('DELETE reminders/templates/:uuid', { uuid }),
})

declare module '#client/core' {
  interface Services {
    ReminderModelService: ReturnType<typeof makeReminderModelService>
  }
  interface ApplicationEvents {
    'socket::push::remindertemplates': [{ action: 'create' | 'update' | 'delete'; data: ReminderTemplate }]
  }
}
