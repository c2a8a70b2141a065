import { defineTables } from '../tables'

export default defineTables('mails', [
  // What the mail server has not taken over yet. Times in milliseconds; `mail` is sealed.
  `CREATE TABLE mailOutbox (
    id INTEGER PRIMARY KEY AUTOINCREMENT, recipient TEXT NOT NULL, mail TEXT NOT NULL,
    created_at INTEGER NOT NULL, due_at INTEGER NOT NULL, refusals INTEGER NOT NULL DEFAULT 0) STRICT;
  CREATE INDEX dueMails ON mailOutbox (due_at, id)`,
])
