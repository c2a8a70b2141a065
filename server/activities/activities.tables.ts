import { defineTables } from '../tables'

/** Every change of an entry writes a row here, so there are no more indices than must be. */
export default defineTables('activities', [
  `CREATE TABLE activities (
    id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, type INTEGER NOT NULL, created_in INTEGER NOT NULL,
    organizationId INTEGER, workspaceId INTEGER REFERENCES workspaces ON DELETE CASCADE, listId INTEGER REFERENCES lists ON DELETE CASCADE,
    listEntryId INTEGER REFERENCES entries ON DELETE CASCADE, elementId INTEGER, userId INTEGER, isBulk INTEGER NOT NULL, isChat INTEGER NOT NULL,
    searchText TEXT, content TEXT NOT NULL, happened_at TEXT NOT NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT) STRICT;
  CREATE INDEX activitiesOfList ON activities (listId, updated_at);
  CREATE INDEX chatOfList ON activities (listId, updated_at) WHERE isChat = 1;
  CREATE INDEX activitiesOfEntry ON activities (listEntryId);
  CREATE INDEX activitiesOfWorkspace ON activities (workspaceId, updated_at) WHERE listId IS NULL;
  CREATE INDEX activitiesOfOrganization ON activities (organizationId) WHERE organizationId IS NOT NULL`,

  // What can be long comes last: to get at a column, SQLite reads all that stands before it.
  database => {
    const attached = database
      .prepare("SELECT sql FROM sqlite_schema WHERE tbl_name = 'activities' AND type != 'table' AND sql IS NOT NULL")
      .all() as { sql: string }[]
    database.exec(`CREATE TABLE reordered (
      id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, type INTEGER NOT NULL, created_in INTEGER NOT NULL,
      organizationId INTEGER, workspaceId INTEGER REFERENCES workspaces ON DELETE CASCADE, listId INTEGER REFERENCES lists ON DELETE CASCADE,
      listEntryId INTEGER REFERENCES entries ON DELETE CASCADE, elementId INTEGER, userId INTEGER, isBulk INTEGER NOT NULL, isChat INTEGER NOT NULL,
      happened_at TEXT NOT NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT, searchText TEXT, content TEXT NOT NULL) STRICT;
    INSERT INTO reordered SELECT id, uuid, type, created_in, organizationId, workspaceId, listId, listEntryId, elementId, userId, isBulk, isChat,
      happened_at, created_at, updated_at, deprecated_at, searchText, content FROM activities ORDER BY id;
    UPDATE sqlite_sequence SET seq = (SELECT seq FROM sqlite_sequence WHERE name = 'activities') WHERE name = 'reordered';
    DROP TABLE activities;
    ALTER TABLE reordered RENAME TO activities`)
    for (const { sql } of attached) database.exec(sql)
  },
])
