import { defineTables } from '../tables'

export default defineTables(
  'accesses',
  [
    // An access is for a person, for a group, or for whoever comes by a provider. Passwords stay apart from it.
    `CREATE TABLE anyAccesses (
      id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, resourceType TEXT NOT NULL, resourceId INTEGER NOT NULL,
      userId INTEGER REFERENCES users, groupId INTEGER REFERENCES groups, provider TEXT, providerData TEXT,
      roleId TEXT NOT NULL, elementRestrictions TEXT, entryRestrictions TEXT, restrictionsId TEXT,
      created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT) STRICT;
    INSERT INTO anyAccesses (
      id, uuid, resourceType, resourceId, userId, roleId, elementRestrictions, entryRestrictions, restrictionsId, created_at, updated_at, deprecated_at)
      SELECT * FROM accesses;
    DROP TABLE accesses;
    ALTER TABLE anyAccesses RENAME TO accesses;
    CREATE UNIQUE INDEX accessOfUser ON accesses (resourceType, resourceId, userId) WHERE deprecated_at IS NULL;
    CREATE UNIQUE INDEX accessOfGroup ON accesses (resourceType, resourceId, groupId) WHERE deprecated_at IS NULL AND groupId IS NOT NULL;
    CREATE UNIQUE INDEX publicAccess ON accesses (resourceType, resourceId) WHERE provider = 'public';
    CREATE INDEX accessesByChange ON accesses (resourceType, resourceId, updated_at);
    CREATE INDEX accessesOfUser ON accesses (userId);
    CREATE INDEX accessesOfGroup ON accesses (groupId) WHERE groupId IS NOT NULL;

    ALTER TABLE passwordAccesses DROP COLUMN name;
    ALTER TABLE passwordAccesses DROP COLUMN resourceType;
    ALTER TABLE passwordAccesses DROP COLUMN resourceId;
    ALTER TABLE passwordAccesses DROP COLUMN roleId;

    ALTER TABLE lists ADD COLUMN isPublic INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE lists ADD COLUMN publicAccess TEXT`,
  ],
  { after: ['users', 'lists'] },
)
