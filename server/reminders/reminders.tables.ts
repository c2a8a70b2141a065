import { defineTables } from '../tables'

const owned = `id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, userId INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  listId INTEGER NOT NULL REFERENCES lists ON DELETE CASCADE`

export default defineTables('reminders', [
  `CREATE TABLE reminders (
    ${owned}, entryId INTEGER NOT NULL REFERENCES entries ON DELETE CASCADE, entryUuid TEXT NOT NULL, elementId INTEGER, "offset" TEXT,
    alarmDate TEXT, date TEXT, isPostponement INTEGER NOT NULL, checked_at TEXT, activated_at TEXT,
    created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT) STRICT;
  CREATE INDEX remindersOfUser ON reminders (userId);
  CREATE INDEX remindersOfEntry ON reminders (entryId);
  CREATE INDEX waitingReminders ON reminders (alarmDate) WHERE activated_at IS NULL AND checked_at IS NULL AND deprecated_at IS NULL;

  CREATE TABLE reminderTemplates (${owned}, elementId INTEGER NOT NULL, "offset" TEXT NOT NULL, UNIQUE (elementId, userId)) STRICT`,
])
