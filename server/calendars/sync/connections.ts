/** Which lists are kept in step with which calendars, and on whose behalf. */
import { idsOf } from '../../accesses/records'
import type { Database } from '../../runtime'

export interface CalendarSync {
  id: number
  listId: number
  /** With whose rights entries are read and changed. */
  userId: number
  refreshToken: string
  calendarId: string
  /** A moment. What lies before it is left alone. */
  fromDate: string | null
  /** From where to read on in the calendar. */
  syncToken: string | null
  readFully_at: number
  /** Entries that have changed up to then have reached the calendar. */
  pushedTo: string
}
export interface SyncedItem {
  entryUuid: string
  eventId: string
  etag: string | null
  /** As they were when they were last alike. Each side may write the same thing in its own way. */
  entryContent: string
  eventContent: string
}

export const findSync = (database: Database, listId: number): CalendarSync | undefined =>
  database.prepare('SELECT * FROM calendarSyncs WHERE listId = ?').get(listId)

/** Lists whose turn has come. */
export const findDueLists = (database: Database, now: number, except: readonly unknown[]): number[] =>
  idsOf(
    database,
    `SELECT listId AS id FROM calendarSyncs WHERE next_at <= ? AND listId NOT IN (SELECT value FROM json_each(?))
      ORDER BY next_at LIMIT 100`,
    now,
    JSON.stringify(except),
  )

export function changeSync(database: Database, id: number, values: Partial<CalendarSync> & { next_at?: number }): void {
  const columns = Object.entries(values)
  database
    .prepare(`UPDATE calendarSyncs SET ${columns.map(([name]) => `${name} = ?`).join()} WHERE id = ?`)
    .run(...columns.map(([, value]) => value), id)
}

const itemColumns = 'entryUuid, eventId, etag, entryContent, eventContent'
export const findItem = (
  database: Database,
  syncId: number,
  by: 'entryUuid' | 'eventId',
  value: string,
): SyncedItem | undefined =>
  database.prepare(`SELECT ${itemColumns} FROM calendarSyncItems WHERE syncId = ? AND ${by} = ?`).get(syncId, value)

export function keepItem(database: Database, syncId: number, item: SyncedItem): void {
  // The list may have been disconnected meanwhile.
  database
    .prepare(
      `INSERT OR REPLACE INTO calendarSyncItems (syncId, ${itemColumns}) SELECT id, ?, ?, ?, ?, ? FROM calendarSyncs WHERE id = ?`,
    )
    .run(item.entryUuid, item.eventId, item.etag, item.entryContent, item.eventContent, syncId)
}
export const dropItem = (database: Database, syncId: number, entryUuid: string): void =>
  void database.prepare('DELETE FROM calendarSyncItems WHERE syncId = ? AND entryUuid = ?').run(syncId, entryUuid)
