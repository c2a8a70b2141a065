/**
 * How reminders lie in their table, and what their owners see of them. Titles and addresses are those of the entries as
 * they are now.
 */
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { Reminder, ReminderTemplate } from '#contract/reminders'
import type { User } from '#contract/users'
import { addToMoment, splitDurationString } from '#shared/dates/durations'
import { getEndDate, getStartDate, isAllDay } from '#shared/dates/entry-dates'
import { dayAt, getZone } from '#shared/dates/zones'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import type { ResourceChange } from '../action'
import { openActivityReadScope } from '../activities/read-scope'
import { table } from '../core/table'
import { heldLists } from '../entries/held-lists'
import { allAppTypes } from '../notifications/inbox'
import { permits, type ReadContext } from '../rights/rights'
import type { Database } from '../runtime'

export type ReminderRow = Omit<Reminder, 'appTypes' | 'title' | 'listShortId' | 'listEntryShortId'> & {
  entryUuid: string
}
export const reminders = table<ReminderRow>('reminders', { truths: ['isPostponement'] })
export const templates = table<ReminderTemplate & { id?: number }>('reminderTemplates')

export type ReminderChange = ResourceChange & { resource: 'REMINDER'; after: Reminder }
export type SystemWrite = { database: Database; now: string }

export const findEntryOf = (database: Database, { listId, entryUuid }: ReminderRow): ListEntry | undefined =>
  heldLists(database).rows.find(listId, entryUuid)

export function toReminder(database: Database, row: ReminderRow, entry = findEntryOf(database, row)): Reminder {
  const { entryUuid: _, ...reminder } = row
  const list = database.prepare('SELECT shortId FROM lists WHERE id = ?').get(row.listId) as { shortId: string }
  return {
    ...reminder,
    appTypes: allAppTypes,
    title: entry?.displayString ?? '',
    listShortId: list.shortId,
    listEntryShortId: entry?.shortId ?? '',
  }
}

export function changeReminder(
  { database, now }: SystemWrite,
  before: ReminderRow,
  values: Partial<ReminderRow>,
): ReminderChange {
  const after = toReminder(database, reminders.change(database, before.id, { ...values, updated_at: now }))
  return { resource: 'REMINDER', before: { ...after, ...before }, after }
}

export function addReminder(
  { database, now }: SystemWrite,
  given: Pick<ReminderRow, 'uuid' | 'userId'> & Partial<ReminderRow>,
  entry: ListEntry,
): ReminderChange {
  const unset = {
    elementId: null,
    offset: null,
    alarmDate: null,
    date: null,
    isPostponement: false,
    checked_at: null,
    activated_at: null,
  }
  const row = {
    ...unset,
    ...given,
    listId: entry.listId,
    entryId: entry.id as number,
    entryUuid: entry.uuid,
    created_at: now,
    updated_at: now,
  }
  return { resource: 'REMINDER', after: toReminder(database, reminders.add(database, row), entry) }
}

export function checkOffset(offset: unknown): string {
  if (typeof offset !== 'string' || offset.length > 100 || !splitDurationString(offset))
    throw new TavrikError('API_VALIDATION_FAILED', 'offset is no duration')
  return offset
}

/** With another time it is waiting again, also when it was done or put off. */
export const alarmAt = (date: string | null, alarmDate: string | null) => ({
  date,
  alarmDate,
  isPostponement: false,
  checked_at: null,
  activated_at: null,
})

const write = (moment: number | null) => (moment === null ? null : new Date(moment).toISOString())

/** A date without a time begins when that day begins where the person is. */
export function buildAlarm(
  listEntry: ListEntry,
  listElement: Pick<ListElement, 'uuid'>,
  offset: string,
  { timezone }: Pick<User, 'timezone'>,
) {
  const date = getStartDate({ listEntry, listElement, timezone })
  const [number, unit] = splitDurationString(offset) ?? []
  return alarmAt(
    write(date),
    date === null || number === undefined || !unit ? null : write(addToMoment(date, -number, unit, getZone(timezone))),
  )
}

/** The day, or the appointment, has ended, and the time at which somebody wanted to be called has passed. */
export function isOver(
  listEntry: ListEntry,
  listElement: Pick<ListElement, 'uuid'>,
  { alarmDate }: Pick<ReminderRow, 'alarmDate'>,
  { timezone }: Pick<User, 'timezone'>,
  now: string,
): boolean {
  const question = { listEntry, listElement, timezone }
  const last = getEndDate(question)
  if (last === null) return true
  const zone = getZone(timezone)
  const end = isAllDay(question) ? zone.startOf(dayAt(zone.wallClock(last)) + 1) : last
  return end < Date.parse(now) && (!alarmDate || alarmDate < now)
}

/**
 * A reminder rests while its list, entry or field is archived or out of the person's sight, or the field holds no
 * dates.
 */
export function openReminders(from: ReadContext) {
  const { database } = from
  const user = from.caller.user as User
  const sight = openActivityReadScope(from)

  function findDateField({
    listId,
    elementId,
  }: Pick<Reminder, 'listId' | 'elementId'>): Pick<ListElement, 'uuid'> | undefined {
    const reach = sight.reachOf(listId)
    if (!permits(reach?.right, 'getListEntries') || reach?.hiddenElementIds.includes(elementId as number))
      return undefined
    return database
      .prepare(
        'SELECT uuid FROM elements WHERE id = ? AND listId = ? AND elementcategory = ? AND deprecated_at IS NULL',
      )
      .get(elementId, listId, elementcategoriesByName.Date.id)
  }

  function findShown(row: ReminderRow): Reminder | undefined {
    if (
      row.userId !== user.id ||
      !sight.seesEntry(row.listId, row.entryUuid) ||
      (row.elementId !== null && !findDateField(row))
    )
      return undefined
    const entry = findEntryOf(database, row)
    return entry && !entry.deprecated_at ? toReminder(database, row, entry) : undefined
  }

  /** Also one that rests: its owner may still change it. */
  function findOwn(uuid: string): ReminderRow | undefined {
    const [row] = reminders.findAll(database, 'uuid = ? AND userId = ?', uuid, user.id)
    return row && sight.seesEntry(row.listId, row.entryUuid) ? row : undefined
  }
  function getOwn(uuid: string): ReminderRow {
    const row = findOwn(uuid)
    if (!row) throw new TavrikError('NOT_FOUND', 'There is no such reminder')
    return row
  }

  /** As its owner hears of it, also while it rests: a date that is hidden from him goes on moving it. */
  function tell(reminder: Reminder): Reminder {
    const isHidden = sight.reachOf(reminder.listId)?.hiddenElementIds.includes(reminder.elementId as number)
    return isHidden ? { ...reminder, date: null, alarmDate: null } : reminder
  }

  const findRows = (where = 'TRUE', ...values: (string | number | null)[]) =>
    reminders.findAll(
      database,
      `userId = ? AND deprecated_at IS NULL AND ${where} ORDER BY alarmDate, id`,
      user.id,
      ...values,
    )
  const findOverdue = (now: string) => findRows('checked_at IS NULL AND alarmDate <= ?', now)
  const showAll = (rows: readonly ReminderRow[]): Reminder[] => rows.flatMap(row => findShown(row) ?? [])

  return { sight, findDateField, findShown, findOwn, getOwn, tell, findRows, findOverdue, showAll }
}
