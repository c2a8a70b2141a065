import { defineTables } from '../tables'

export default defineTables('limits', [
  `CREATE TABLE limits (
    kind TEXT NOT NULL, who TEXT NOT NULL, level REAL NOT NULL, counted_at INTEGER NOT NULL, PRIMARY KEY (kind, who)) STRICT, WITHOUT ROWID`,
])
