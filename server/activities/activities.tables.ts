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
])
