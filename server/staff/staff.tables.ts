import { defineTables } from '../tables'

export default defineTables(
  'staff',
  [
    // Whose lists lie in cold storage. What is used again leaves it by itself.
    `CREATE TABLE frozenOrganizations (organizationId INTEGER PRIMARY KEY REFERENCES organizations ON DELETE CASCADE, frozen_at TEXT NOT NULL) STRICT;
    CREATE INDEX workspacesOfOrganization ON workspaces (organizationId)`,

    // People are counted every ten seconds, and looked up by addresses that nobody has confirmed.
    `CREATE INDEX registeredUsers ON users (registered_at, deprecated_at, isSample);
    CREATE INDEX addresses ON emails (email)`,
  ],
  { after: ['users', 'lists', 'organizations'] },
)
