import { defineTables } from '../tables'

/** Numbers are never given twice: a device may still hold what bore one before. */
export default defineTables('lists', [
  `CREATE TABLE workspaces (
    id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, shortId TEXT NOT NULL UNIQUE, name TEXT NOT NULL, description TEXT,
    resourceType TEXT NOT NULL, parentWorkspaceId INTEGER REFERENCES workspaces, organizationId INTEGER, visibility INTEGER NOT NULL,
    settings TEXT NOT NULL, imageId INTEGER, coverImageId INTEGER, sortOrder REAL NOT NULL,
    created_by INTEGER REFERENCES users, created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT) STRICT;
  CREATE INDEX workspacesOfParent ON workspaces (parentWorkspaceId);

  CREATE TABLE lists (
    id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, shortId TEXT NOT NULL UNIQUE, name TEXT NOT NULL, description TEXT,
    resourceType TEXT NOT NULL, workspaceId INTEGER NOT NULL REFERENCES workspaces, visibility INTEGER NOT NULL, itemName TEXT, itemNamePlural TEXT,
    iconClassNames TEXT, iconColor TEXT, iconBackgroundColor TEXT, defaultViewModus INTEGER, settings TEXT NOT NULL,
    backgroundId INTEGER, imageId INTEGER, coverImageId INTEGER, sortOrder REAL NOT NULL,
    created_by INTEGER REFERENCES users, created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT) STRICT;
  CREATE INDEX listsOfWorkspace ON lists (workspaceId);

  CREATE TABLE elements (
    id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, shortId TEXT NOT NULL UNIQUE, listId INTEGER NOT NULL REFERENCES lists,
    name TEXT NOT NULL, description TEXT, elementcategory INTEGER NOT NULL, isPrimary INTEGER NOT NULL, sortOrder REAL NOT NULL, resourceRole TEXT,
    businessData TEXT, elementData TEXT, formulaData TEXT,
    created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT) STRICT;
  CREATE INDEX elementsByChange ON elements (listId, updated_at);
  CREATE TABLE lastCategory (id INTEGER NOT NULL) STRICT;
  INSERT INTO lastCategory VALUES (0);

  CREATE TABLE accesses (
    id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, resourceType TEXT NOT NULL, resourceId INTEGER NOT NULL,
    userId INTEGER NOT NULL REFERENCES users, roleId TEXT NOT NULL, elementRestrictions TEXT, entryRestrictions TEXT, restrictionsId TEXT,
    created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT) STRICT;
  CREATE UNIQUE INDEX accessOfUser ON accesses (resourceType, resourceId, userId) WHERE deprecated_at IS NULL;
  CREATE INDEX accessesByChange ON accesses (resourceType, resourceId, updated_at);
  CREATE INDEX accessesOfUser ON accesses (userId)`,

  `ALTER TABLE lists ADD COLUMN ownerAppType TEXT;
  ALTER TABLE workspaces ADD COLUMN ownerAppType TEXT;
  ALTER TABLE workspaces ADD COLUMN iconClassNames TEXT;
  ALTER TABLE workspaces ADD COLUMN iconColor TEXT;
  ALTER TABLE workspaces ADD COLUMN iconBackgroundColor TEXT;
  ALTER TABLE workspaces ADD COLUMN privateChatUsers TEXT;

  -- Where each person last moved entries, and which field's values went into which.
  CREATE TABLE listMappings (
    userId INTEGER NOT NULL REFERENCES users, listId INTEGER NOT NULL REFERENCES lists, targetListId INTEGER NOT NULL REFERENCES lists,
    mapping TEXT, updated_at TEXT NOT NULL, PRIMARY KEY (userId, listId, targetListId)) STRICT`,

  'CREATE INDEX formulas ON elements (listId) WHERE formulaData IS NOT NULL',
])
