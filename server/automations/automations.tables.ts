import { defineTables } from '../tables'

export default defineTables('automations', [
  `CREATE TABLE automations (
    id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, organizationId INTEGER NOT NULL REFERENCES organizations ON DELETE CASCADE,
    name TEXT NOT NULL, description TEXT, active INTEGER NOT NULL, "trigger" TEXT NOT NULL, actions TEXT NOT NULL, consecutiveErrorCount INTEGER NOT NULL,
    created_by INTEGER REFERENCES users ON DELETE SET NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT) STRICT;
  CREATE INDEX automationsOfOrganization ON automations (organizationId)`,

  `-- With whose rights its steps are carried out.
  ALTER TABLE automations ADD COLUMN stepsBy INTEGER REFERENCES users ON DELETE SET NULL;
  UPDATE automations SET stepsBy = created_by;

  -- What is due, and what of it is done. A run that has ended stands in the history only.
  CREATE TABLE automationRuns (
    id INTEGER PRIMARY KEY AUTOINCREMENT, automationId INTEGER NOT NULL REFERENCES automations ON DELETE CASCADE, listId INTEGER NOT NULL,
    entryUuid TEXT NOT NULL, triggered_at TEXT NOT NULL, chain TEXT NOT NULL, done TEXT NOT NULL) STRICT;
  CREATE INDEX runsOfAutomation ON automationRuns (automationId)`,

  `-- Why a run can't be carried out.
  ALTER TABLE automationRuns ADD COLUMN fault TEXT`,

  `-- Whose rule it is: people take turns.
  ALTER TABLE automationRuns ADD COLUMN stepsBy INTEGER NOT NULL DEFAULT 0;
  UPDATE automationRuns SET stepsBy = coalesce((SELECT stepsBy FROM automations WHERE automations.id = automationId), 0);
  CREATE INDEX runsInTurn ON automationRuns (stepsBy)`,

  'ALTER TABLE automations ADD COLUMN isTornApart INTEGER NOT NULL DEFAULT 0',

  `-- Whose title is still to be typed.
  CREATE TABLE begunEntries (entryId INTEGER PRIMARY KEY REFERENCES entries ON DELETE CASCADE) STRICT`,

  `CREATE INDEX automationsOfList ON automations ("trigger" ->> '$.inputs.listId.value') WHERE active = 1 AND deprecated_at IS NULL;
  CREATE INDEX automationsByAuthor ON automations (stepsBy)`,
])
