import { defineTables } from '../tables'

export default defineTables('automations', [
  `CREATE TABLE automations (
    id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, organizationId INTEGER NOT NULL REFERENCES organizations ON DELETE CASCADE,
    name TEXT NOT NULL, description TEXT, active INTEGER NOT NULL, "trigger" TEXT NOT NULL, actions TEXT NOT NULL, consecutiveErrorCount INTEGER NOT NULL,
    created_by INTEGER REFERENCES users ON DELETE SET NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT) STRICT;
  CREATE INDEX automationsOfOrganization ON automations (organizationId)`,
])
