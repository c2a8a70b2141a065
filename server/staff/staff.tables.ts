import { defineTables } from '../tables'

export default defineTables(
  'staff',
  [
    // Whose lists lie in cold storage. What is used again leaves it by itself.
    `CREATE TABLE frozenOrganizations (organizationId INTEGER PRIMARY KEY REFERENCES organizations ON DELETE CASCADE, frozen_at TEXT NOT NULL) STRICT;
    CREATE INDEX workspacesOfOrganization ON workspaces (organizationId)`,
  ],
  { after: ['lists', 'organizations'] },
)
