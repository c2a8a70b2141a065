import { defineTables } from '../tables'

export default defineTables('recurrence', [
  `CREATE TABLE recurrenceRules (
    id INTEGER PRIMARY KEY AUTOINCREMENT, listId INTEGER NOT NULL REFERENCES lists ON DELETE CASCADE, elementId INTEGER NOT NULL,
    type TEXT NOT NULL, frequency TEXT NOT NULL, interval INTEGER NOT NULL, timezone TEXT, dateTimeStart TEXT NOT NULL, until TEXT, count INTEGER,
    byDay TEXT, byMonthDay TEXT, exceptionDates TEXT NOT NULL, template TEXT NOT NULL, nextSequence INTEGER, nextDate TEXT,
    created_by INTEGER REFERENCES users ON DELETE SET NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL, deprecated_at TEXT) STRICT;
  CREATE INDEX rulesOfList ON recurrenceRules (listId, updated_at);
  CREATE INDEX rulesByNextDate ON recurrenceRules (nextDate) WHERE deprecated_at IS NULL`,
  // What archived entries were in their series: they no longer say so themselves.
  `CREATE TABLE archivedOccurrences (
    listId INTEGER NOT NULL REFERENCES lists ON DELETE CASCADE, entryUuid TEXT NOT NULL, occurrence TEXT NOT NULL,
    PRIMARY KEY (listId, entryUuid)) STRICT, WITHOUT ROWID`,
])
