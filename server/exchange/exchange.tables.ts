import { defineTables } from '../tables'

/** Set while the entries of an imported list still arrive. */
export default defineTables(
  'exchange',
  [
    `ALTER TABLE lists ADD COLUMN isBuilding INTEGER;
  CREATE INDEX unfinishedLists ON lists (isBuilding) WHERE isBuilding = 1`,
  ],
  { after: ['lists'] },
)
