import { defineTables } from '../tables'

const saved = `id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, shortId TEXT NOT NULL UNIQUE, name TEXT NOT NULL, description TEXT,
  isPublic INTEGER NOT NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT`
const view = `${saved}, type INTEGER NOT NULL, sortOrder REAL NOT NULL, settings TEXT NOT NULL`
const ofList = 'listId INTEGER NOT NULL REFERENCES lists ON DELETE CASCADE'
const maker = 'userId INTEGER REFERENCES users ON DELETE SET NULL'

export default defineTables('views', [
  `CREATE TABLE listViews (${view}, ${ofList}, ${maker}) STRICT;
  CREATE INDEX viewsOfList ON listViews (listId, updated_at);
  CREATE TABLE workspaceViews (${view}, workspaceId INTEGER NOT NULL REFERENCES workspaces ON DELETE CASCADE, ${maker}) STRICT;
  CREATE INDEX viewsOfWorkspace ON workspaceViews (workspaceId, updated_at);
  CREATE TABLE userViews (${view}, userId INTEGER NOT NULL REFERENCES users ON DELETE CASCADE) STRICT;
  CREATE INDEX viewsOfUser ON userViews (userId, updated_at);
  CREATE TABLE preferredViews (
    userId INTEGER NOT NULL REFERENCES users ON DELETE CASCADE, ${ofList}, viewId INTEGER NOT NULL REFERENCES listViews ON DELETE CASCADE,
    PRIMARY KEY (userId, listId)) STRICT;

  CREATE TABLE listFilters (${saved}, filterTree TEXT NOT NULL, ${ofList}, ${maker}) STRICT;
  CREATE INDEX filtersOfList ON listFilters (listId, updated_at)`,
  'ALTER TABLE userViews ADD COLUMN ownerAppType TEXT',

  // Views went on naming saved filters that were deleted or made private, and so opened with all entries. They go on
  // doing so: what a private filter asks for by now is for its maker only.
  `UPDATE listViews SET
    settings = json_set(listViews.settings, '$.filterId', NULL),
    updated_at = strftime('%Y-%m-%dT%H:%M:%fZ', 'now')
  FROM listFilters AS lost
  WHERE lost.id = listViews.settings ->> '$.filterId' AND lost.listId = listViews.listId
    AND (lost.deprecated_at IS NOT NULL
      OR (NOT lost.isPublic AND (listViews.isPublic OR lost.userId IS NOT listViews.userId)))`,
])
