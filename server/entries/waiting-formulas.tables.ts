import { defineTables } from '../tables'

export default defineTables(
  'waitingFormulas',
  [
    // Fields whose formula is to be worked out for all entries, one piece after the other.
    `CREATE TABLE waitingFormulas (
      elementId INTEGER PRIMARY KEY REFERENCES elements ON DELETE CASCADE,
      isDeferred INTEGER NOT NULL, isQuiet INTEGER NOT NULL, restsUntil TEXT) STRICT;
    -- Some that took long stood still, and sums of archived lists stood at 0. That they are right now is nobody's change.
    INSERT INTO waitingFormulas (elementId, isDeferred, isQuiet)
      SELECT id, 0, 1 FROM elements WHERE formulaData ->> 'expression' IS NOT NULL AND deprecated_at IS NULL`,
  ],
  { after: ['lists'] },
)
