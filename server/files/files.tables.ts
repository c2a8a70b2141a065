import { defineTables } from '../tables'

export default defineTables('files', [
  `CREATE TABLE files (
    id INTEGER PRIMARY KEY, uuid TEXT NOT NULL UNIQUE, shortId TEXT NOT NULL UNIQUE, fileName TEXT NOT NULL, mimetype TEXT, size INTEGER,
    provider TEXT, fileUrl TEXT, width INTEGER, height INTEGER, userId INTEGER REFERENCES users, listId INTEGER, workspaceId INTEGER,
    isPublic INTEGER NOT NULL DEFAULT 0, created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT) STRICT;
  CREATE INDEX filesOfList ON files (listId);
  CREATE INDEX filesOfWorkspace ON files (workspaceId);
  CREATE INDEX filesOfUser ON files (userId)`,

  `ALTER TABLE files ADD COLUMN isOrnament INTEGER NOT NULL DEFAULT 0;
  -- Their records are deleted, their bytes not yet.
  CREATE TABLE goneFiles (uuid TEXT PRIMARY KEY) STRICT`,

  // Of comments whose entry is being deleted in the same write: maybe nothing else names them.
  'CREATE TABLE looseFiles (id INTEGER PRIMARY KEY) STRICT',

  // Files that a guest has put into an entry. Whoever fills in a form right now keeps what they brought for it.
  `ALTER TABLE files ADD COLUMN isPlaced INTEGER NOT NULL DEFAULT 0;
  UPDATE files SET isPlaced = 1 WHERE userId IS NULL AND created_at < strftime('%Y-%m-%dT%H:%M:%fZ', 'now', '-1 hour')`,

  // Copies keep who brought the file, and when. Whoever copied it owns the copy: it counts as theirs.
  `ALTER TABLE files ADD COLUMN origin_userId INTEGER REFERENCES users;
  ALTER TABLE files ADD COLUMN origin_created_at TEXT`,

  // The ids of the record that it had before somebody gave it another name.
  'ALTER TABLE files ADD COLUMN copyOf TEXT',
])
