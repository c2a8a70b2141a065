import { defineTables } from '../tables'

const ofPerson = `id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, userId INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  created_at TEXT NOT NULL, updated_at TEXT NOT NULL`

export default defineTables('tags', [
  `CREATE TABLE userTags (${ofPerson}, name TEXT NOT NULL, colorHex TEXT NOT NULL, sortOrder REAL NOT NULL, isPrimary INTEGER NOT NULL, deprecated_at TEXT) STRICT;
  CREATE INDEX tagsOfUser ON userTags (userId);
  CREATE TABLE userTagAssignments (
    ${ofPerson}, listId INTEGER NOT NULL REFERENCES lists ON DELETE CASCADE, listEntryId INTEGER NOT NULL, tagIds TEXT NOT NULL,
    UNIQUE (userId, listId, listEntryId)) STRICT`,
])
