import { defineTables } from '../tables'

export default defineTables('entries', [
  `CREATE TABLE entries (
    id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL, shortId TEXT NOT NULL UNIQUE, listId INTEGER NOT NULL REFERENCES lists,
    sortOrder REAL NOT NULL, fields TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT, UNIQUE (listId, uuid)) STRICT;
  CREATE INDEX entriesByChange ON entries (listId, updated_at, id);

  -- Entries that are gone: for everybody, or from the sight of those whom these restrictions bind.
  CREATE TABLE deletedEntries (
    id INTEGER PRIMARY KEY AUTOINCREMENT, listId INTEGER NOT NULL REFERENCES lists, uuid TEXT NOT NULL, deleted_at TEXT NOT NULL, restrictionsId TEXT) STRICT;
  CREATE INDEX deletedEntriesByTime ON deletedEntries (listId, deleted_at, id)`,
])
