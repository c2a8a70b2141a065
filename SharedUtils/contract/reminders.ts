/** A person's own alarms on entries: at a fixed time, or some time before or after a date of the entry. */
import { actions, carries, integer, requests, resources, type } from '#contract/define'
import type { Stored } from '#contract/lists'
import { anyJson, uuid } from '#contract/values'
import type { AppType } from '#shared/apps/apps'

export interface Reminder extends Stored {
  id: number
  userId: number
  listId: number
  entryId: number
  /** The date field, and how long before its date: "1 day", or "-3 hour" for after it. Both null for a fixed time. */
  elementId: number | null
  offset: string | null
  /** Null while the field is empty, and after it was put off for ever. */
  alarmDate: string | null
  /** The moment that it is about. */
  date: string | null
  isPostponement: boolean
  /** When the person marked it done. */
  checked_at: string | null
  /** When it fell due. */
  activated_at: string | null
  appTypes: readonly AppType[]
  title: string
  listShortId: string
  listEntryShortId: string
}

/** Every entry that gets a date in this field gets such a reminder. */
export interface ReminderTemplate {
  uuid: string
  offset: string
  listId: number
  elementId: number
  userId: number
}

export interface OverdueReminders {
  reminders: Reminder[]
  /** How many follow this page. */
  remainingReminderCount: number
}

export const reminderResources = resources({ REMINDER: { uuid } })

const moment = { type: ['string', 'date', 'null', 'absent'] } as const
const optionalText = { type: ['string', 'null', 'absent'] } as const
const optionalNumber = { type: ['number', 'null', 'absent'] } as const
const ofReminder = { resource: 'REMINDER', result: type<Reminder>() } as const

export const reminderActions = actions({
  CREATE_REMINDER: {
    ...ofReminder,
    payload: { listId: integer, entryId: integer, elementId: optionalNumber, offset: optionalText, alarmDate: moment },
  },
  UPDATE_REMINDER: {
    ...ofReminder,
    payload: {
      /** Of its fields `offset`, `alarmDate` and `checked_at` count. */
      reminder: { ...anyJson, type: ['object', 'absent'] },
      /** False keeps the alarm where it is. */
      buildAlarmDates: { type: 'boolean', default: true },
      /** From now on: a duration, or "forever". */
      timeToPostpone: optionalText,
    },
  },
  DEPRECATE_REMINDER: { ...ofReminder, payload: {} },
})

const narrowed = { listId: optionalNumber, elementId: optionalNumber } as const

export const reminderRequests = requests({
  'POST reminders/:uuid': carries(reminderActions.CREATE_REMINDER),
  'PUT reminders/:uuid': carries(reminderActions.UPDATE_REMINDER),
  'DELETE reminders/:uuid': { answer: type<Reminder>() },
  'GET reminder/:uuid': { answer: type<Reminder>() },
  /** All of them, or a page of those that are due and not done. */
  'GET users/me/reminders': {
    query: {
      overdue: { type: ['boolean', 'absent'] },
      limit: { type: ['number', 'absent'] },
      skip: { type: ['number', 'absent'] },
    },
    answer: type<Reminder[] | OverdueReminders>(),
  },
  /** Those that are due are done. */
  'PUT users/me/reminders': {
    body: { markAsDone: { type: 'boolean', customCheck: Boolean } },
    answer: type<Reminder[]>(),
  },
  'DELETE users/me/reminders': { query: narrowed, answer: type<Reminder[]>() },

  'GET users/me/reminders/templates': { query: narrowed, answer: type<ReminderTemplate[]>() },
  'POST users/me/reminders/templates': {
    body: { reminderTemplate: anyJson, createReminderForExisting: { type: 'boolean', default: false } },
    answer: type<ReminderTemplate>(),
  },
  'PUT reminders/templates/:uuid': { body: { reminderTemplate: anyJson }, answer: type<ReminderTemplate>() },
  'DELETE reminders/templates/:uuid': { answer: type<ReminderTemplate>() },
})

declare module '#contract/define' {
  interface Resources {
    /** The store keeps none: it only tells the pages what became of them. */
    REMINDERS: readonly Reminder[]
    REMINDER: Reminder
  }
  interface ResourceIdentifiers extends ReminderResources {}
  interface Actions extends ReminderActions {}
  interface Requests extends ReminderRequests {}
}
declare module '#contract/socket' {
  interface Pushes {
    /** Null: too many changed to name them. */
    reminders: { data: Reminder | null }
    remindertemplates: { data: ReminderTemplate }
  }
}
type ReminderResources = typeof reminderResources
type ReminderActions = typeof reminderActions
type ReminderRequests = typeof reminderRequests
