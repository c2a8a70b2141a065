import { defineTables } from '../tables'

export default defineTables(
  'exchange',
  [
    // Set while the entries of an imported list still arrive.
    `ALTER TABLE lists ADD COLUMN isBuilding INTEGER;
  CREATE INDEX unfinishedLists ON lists (isBuilding) WHERE isBuilding = 1`,
    // `hasNewFolder`: its workspace was made for the same import.
    `CREATE TABLE listOrigins (
      listId INTEGER PRIMARY KEY REFERENCES lists ON DELETE CASCADE,
      service TEXT NOT NULL, originId TEXT NOT NULL, hasNewFolder INTEGER NOT NULL) STRICT;
    CREATE INDEX listsOfOrigin ON listOrigins (service, originId)`,
  ],
  { after: ['lists'] },
)
