import { defineTables } from '../tables'

export default defineTables(
  'provisioning',
  [
    // What the directory of an organization calls people and groups, where that differs from what stands here.
    `ALTER TABLE users ADD COLUMN deactivated_at TEXT;
    ALTER TABLE accountClaims ADD COLUMN email TEXT COLLATE NOCASE;
    CREATE TABLE provisioningSecrets (
      organizationId INTEGER PRIMARY KEY REFERENCES organizations, name TEXT NOT NULL UNIQUE, hash TEXT NOT NULL) STRICT;
    CREATE TABLE provisionedUsers (
      userId INTEGER PRIMARY KEY REFERENCES users, organizationId INTEGER NOT NULL REFERENCES organizations,
      userName TEXT NOT NULL COLLATE NOCASE, externalId TEXT, givenName TEXT, familyName TEXT) STRICT;
    CREATE INDEX provisionedUsersOfOrganization ON provisionedUsers (organizationId, userName);
    CREATE TABLE provisionedGroups (
      groupId INTEGER PRIMARY KEY REFERENCES groups, externalId TEXT) STRICT`,
  ],
  { after: ['users', 'organizations'] },
)
