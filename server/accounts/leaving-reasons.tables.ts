import { defineTables } from '../tables'

/** Counted by month, so that nobody can tell who gave one by when they left. */
export default defineTables('leavingReasons', [
  'CREATE TABLE leavingReasons (reason TEXT NOT NULL, month TEXT NOT NULL, count INTEGER NOT NULL, PRIMARY KEY (reason, month)) STRICT, WITHOUT ROWID',
])
