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

  // From objects to lists of values, whose names stand in a form.
  `CREATE TABLE entryForms (id INTEGER PRIMARY KEY, names TEXT NOT NULL UNIQUE) STRICT;
  ALTER TABLE entries ADD COLUMN formId INTEGER REFERENCES entryForms;
  CREATE TEMP VIEW named AS SELECT id, (SELECT group_concat(key) FROM (SELECT key FROM json_each(fields) ORDER BY key)) AS names FROM entries;
  INSERT INTO entryForms (names) SELECT DISTINCT names FROM named;
  UPDATE entries SET formId = (SELECT entryForms.id FROM entryForms JOIN named USING (names) WHERE named.id = entries.id);
  UPDATE entries SET fields = (SELECT json_group_array(json(value)) FROM (SELECT fields -> key AS value FROM json_each(fields) ORDER BY key));
  DROP VIEW named`,

  // Who refers to an entry, by its uuid.
  `CREATE TABLE entryReferences (uuid TEXT NOT NULL, entryId INTEGER NOT NULL REFERENCES entries ON DELETE CASCADE, PRIMARY KEY (uuid, entryId)) STRICT, WITHOUT ROWID;
  CREATE INDEX referencesOfEntry ON entryReferences (entryId);
  INSERT OR IGNORE INTO entryReferences SELECT item.value, entries.id FROM entries, json_each(fields) AS held,
    json_each(CASE held.type WHEN 'array' THEN held.value ELSE '[]' END) AS item WHERE item.type = 'text'`,

  // Entries whose new title some of those that refer to them don't show yet: behind the one to which it came.
  `CREATE TABLE outdatedReferences (
    listId INTEGER NOT NULL, uuid TEXT NOT NULL, userId INTEGER REFERENCES users ON DELETE SET NULL, followedTo INTEGER NOT NULL,
    PRIMARY KEY (listId, uuid)) STRICT, WITHOUT ROWID`,

  // Devices ask how long a list is before they copy it.
  'CREATE INDEX liveEntries ON entries (listId) WHERE deprecated_at IS NULL',

  // Whoever has put an entry out of their own sight.
  'ALTER TABLE deletedEntries ADD COLUMN userId INTEGER REFERENCES users ON DELETE SET NULL',
])
