import { defineTables } from '../../tables'

/** `calendarGrants`: permissions of users, before they have chosen a calendar. Pages know them by `handle` alone. */
export default defineTables(
  'calendarSync',
  [
    `CREATE TABLE calendarGrants (
      handle TEXT PRIMARY KEY, userId INTEGER NOT NULL REFERENCES users ON DELETE CASCADE, refreshToken TEXT NOT NULL, granted_at INTEGER NOT NULL) STRICT;
    CREATE TABLE calendarSyncs (
      id INTEGER PRIMARY KEY AUTOINCREMENT, listId INTEGER NOT NULL UNIQUE REFERENCES lists ON DELETE CASCADE, userId INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
      refreshToken TEXT NOT NULL, calendarId TEXT NOT NULL, fromDate TEXT, syncToken TEXT, readFully_at INTEGER NOT NULL DEFAULT 0,
      pushedTo TEXT NOT NULL DEFAULT '', next_at INTEGER NOT NULL DEFAULT 0) STRICT;
    CREATE INDEX calendarSyncsOfCalendar ON calendarSyncs (calendarId);
    CREATE TABLE calendarSyncItems (
      syncId INTEGER NOT NULL REFERENCES calendarSyncs ON DELETE CASCADE, entryUuid TEXT NOT NULL, eventId TEXT NOT NULL, etag TEXT,
      entryContent TEXT NOT NULL, eventContent TEXT NOT NULL, PRIMARY KEY (syncId, entryUuid), UNIQUE (syncId, eventId)) STRICT, WITHOUT ROWID`,
  ],
  { after: ['users', 'lists'] },
)
