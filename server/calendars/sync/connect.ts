import type { CalendarSyncSettings, OutsideCalendar } from '#contract/calendar-connections'
import type { List } from '#contract/lists'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { changeList, type ListChange } from '../../lists/changing'
import { findRecord, getRecord } from '../../lists/records'
import type { WriteContext } from '../../rights/rights'
import type { Database, Runtime } from '../../runtime'
import { describeFailure, openGoogleCalendar } from './google-calendar'
import { getGrant } from './grants'

export interface WantedConnection {
  refreshToken: string
  calendarId?: string | null
  calendarName?: string | null
  fromDate?: string | null
}
export interface ChosenCalendar {
  refreshToken: string
  profileName: string
  calendar: OutsideCalendar
  fromDate: string | null
}
type Mapping = Pick<CalendarSyncSettings, 'titleElementId' | 'dateElementId' | 'descriptionElementId'>

/** By the ids of calendars, the lists that are kept in step with them. One in the archive holds no calendar. */
export function findConnectedLists(database: Database): ReadonlyMap<string, string> {
  const rows = database
    .prepare('SELECT calendarId, uuid FROM calendarSyncs JOIN lists ON lists.id = listId WHERE deprecated_at IS NULL')
    .all() as { calendarId: string; uuid: string }[]
  return new Map(rows.map(({ calendarId, uuid }) => [calendarId, uuid]))
}

/** Finds out over there, or makes the new calendar. Nothing is written here yet. */
export async function chooseCalendar(
  runtime: Runtime,
  user: User,
  { refreshToken: handle, calendarId, calendarName, fromDate = null }: WantedConnection,
): Promise<ChosenCalendar> {
  const refreshToken = getGrant(runtime.database, user.id, handle)
  const google = openGoogleCalendar(runtime, refreshToken)
  try {
    const { profileName, calendars } = await google.readCalendars()
    const name = calendarName?.trim()
    const calendar = calendarId
      ? calendars.find(({ id }) => id === calendarId)
      : name && (await google.createCalendar(name))
    if (!calendar)
      throw new TavrikError('NOT_FOUND', 'There is no such calendar', 'There is no such calendar any more.')
    return { refreshToken, profileName, calendar, fromDate }
  } catch (error) {
    throw describeFailure(error)
  }
}

/** The list says what it is kept in step with. The permission stays in a table of its own. */
export function connect(
  writing: WriteContext & { user: User },
  listId: number,
  { refreshToken, profileName, calendar, fromDate }: ChosenCalendar,
  mapping: Mapping,
): ListChange<List> {
  const { database, user } = writing
  const connected = findConnectedLists(database).get(calendar.id)
  const { uuid, settings } = getRecord(database, 'lists', listId)
  const why = 'This calendar is connected with another list already.'
  if (connected && connected !== uuid) throw new TavrikError('NOT_ELIGIBLE', why, why)
  database.prepare('DELETE FROM calendarSyncs WHERE listId = ? OR calendarId = ?').run(listId, calendar.id)
  database
    .prepare('INSERT INTO calendarSyncs (listId, userId, refreshToken, calendarId, fromDate) VALUES (?, ?, ?, ?, ?)')
    .run(listId, user.id, refreshToken, calendar.id, fromDate)
  const calendarSync: CalendarSyncSettings = {
    provider: 'google',
    profileId: profileName,
    profileName,
    calendarId: calendar.id,
    calendarName: calendar.name,
    calendarLink: `https://calendar.google.com/calendar/r?cid=${Buffer.from(calendar.id).toString('base64url')}`,
    ...mapping,
  }
  return changeList(writing, listId, { settings: { ...settings, calendarSync } })
}

/** Nothing goes on either side. */
export function disconnect(writing: WriteContext, listId: number): ListChange<List> {
  writing.database.prepare('DELETE FROM calendarSyncs WHERE listId = ?').run(listId)
  const { calendarSync: _, ...settings } = findRecord(writing.database, 'lists', listId)?.settings ?? {}
  return changeList(writing, listId, { settings })
}
