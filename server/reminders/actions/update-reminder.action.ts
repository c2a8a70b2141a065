import type { ListEntry } from '#contract/entries'
import type { Reminder } from '#contract/reminders'
import { addToMoment, splitDurationString } from '#shared/dates/durations'
import { getZone } from '#shared/dates/zones'
import { TavrikError } from '#shared/errors/errors'
import { type ActionCall, defineAction } from '../../action'
import { readTime } from '../moments'
import {
  alarmAt,
  buildAlarm,
  changeReminder,
  checkOffset,
  findEntryOf,
  openReminders,
  type ReminderRow,
} from '../records'

type Call = ActionCall<'UPDATE_REMINDER'>

function postpone({ user, now }: Call, duration: string | null): Partial<ReminderRow> {
  const postponed = { isPostponement: true, checked_at: null, activated_at: null }
  if (duration === 'forever') return { ...postponed, alarmDate: null }
  const [number = 0, unit] = splitDurationString(duration) ?? []
  const later = unit && number > 0 ? addToMoment(Date.parse(now), number, unit, getZone(user.timezone)) : null
  if (later === null) throw new TavrikError('API_VALIDATION_FAILED', 'timeToPostpone is no duration')
  return { ...postponed, alarmDate: new Date(later).toISOString() }
}

/** Whole reminders are sent back with one value changed: only another offset or time sets it anew. */
function findNewAlarm(call: Call, row: ReminderRow, given: Partial<Reminder>): Partial<ReminderRow> | undefined {
  const { database, user, payload } = call
  if (row.elementId === null) {
    const alarmDate = given.alarmDate ? readTime('alarmDate', given.alarmDate) : row.alarmDate
    return alarmDate === row.alarmDate ? undefined : alarmAt(alarmDate, alarmDate)
  }
  if (given.offset === undefined || given.offset === row.offset) return undefined
  const offset = checkOffset(given.offset)
  const field = payload.buildAlarmDates !== false && openReminders(call).findDateField(row)
  return { offset, ...(field && buildAlarm(findEntryOf(database, row) as ListEntry, field, offset, user)) }
}

function findValues(call: Call, row: ReminderRow): Partial<ReminderRow> {
  const { timeToPostpone, reminder } = call.payload
  if (timeToPostpone !== undefined) return postpone(call, timeToPostpone)
  const given = (reminder ?? {}) as Partial<Reminder>
  const { checked_at } = given
  return {
    ...(checked_at !== undefined && { checked_at: checked_at && readTime('checked_at', checked_at) }),
    ...findNewAlarm(call, row, given),
  }
}

export default defineAction('UPDATE_REMINDER', call => {
  const { getOwn, tell } = openReminders(call)
  const row = getOwn(call.identifiers.uuid)
  if (row.deprecated_at) throw new TavrikError('NOT_FOUND', 'There is no such reminder')
  const change = changeReminder(call, row, findValues(call, row))
  return { result: tell(change.after), changes: [change] }
})
