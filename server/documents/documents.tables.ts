import { defineTables } from '../tables'

export default defineTables('documents', [
  `CREATE TABLE documents (workspaceId INTEGER PRIMARY KEY REFERENCES workspaces ON DELETE CASCADE, content BLOB NOT NULL) STRICT;

  CREATE TABLE documentVersions (
    id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, workspaceId INTEGER NOT NULL REFERENCES workspaces ON DELETE CASCADE, name TEXT,
    created_by INTEGER REFERENCES users ON DELETE SET NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT, snapshot BLOB NOT NULL) STRICT;
  CREATE INDEX versionsOfDocument ON documentVersions (workspaceId)`,
])
