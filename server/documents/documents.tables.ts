import { defineTables } from '../tables'

export default defineTables('documents', [
  `CREATE TABLE documents (workspaceId INTEGER PRIMARY KEY REFERENCES workspaces ON DELETE CASCADE, content BLOB NOT NULL) STRICT;

  CREATE TABLE documentVersions (
    id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, workspaceId INTEGER NOT NULL REFERENCES workspaces ON DELETE CASCADE, name TEXT,
    created_by INTEGER REFERENCES users ON DELETE SET NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT, snapshot BLOB NOT NULL) STRICT;
  CREATE INDEX versionsOfDocument ON documentVersions (workspaceId)`,
  // A keystroke adds a row, so that the whole text need not be written again.
  `CREATE TABLE documentUpdates (
    id INTEGER PRIMARY KEY AUTOINCREMENT, workspaceId INTEGER NOT NULL REFERENCES workspaces ON DELETE CASCADE, revision TEXT NOT NULL, content BLOB NOT NULL) STRICT;
  CREATE INDEX updatesOfDocument ON documentUpdates (workspaceId);
  INSERT INTO documentUpdates (workspaceId, revision, content) SELECT workspaceId, 'moved', content FROM documents;
  DROP TABLE documents`,
  // When each person last wrote: whoever takes back that they made a document leaves it to those who went on there.
  `CREATE TABLE documentWriters (
    workspaceId INTEGER NOT NULL REFERENCES workspaces ON DELETE CASCADE, userId INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    written_at TEXT NOT NULL, PRIMARY KEY (workspaceId, userId)) STRICT, WITHOUT ROWID`,
])
