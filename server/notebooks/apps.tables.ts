import { defineTables } from '../tables'

export default defineTables(
  'apps',
  [
    `ALTER TABLE sessions ADD COLUMN suite TEXT;
    CREATE TABLE appArrivals (
      name TEXT PRIMARY KEY, hash TEXT NOT NULL, browser TEXT NOT NULL, sessionId INTEGER NOT NULL REFERENCES sessions ON DELETE CASCADE,
      expires_at INTEGER NOT NULL) STRICT;
    CREATE INDEX appArrivalsOfSession ON appArrivals (sessionId)`,
  ],
  { after: ['users'] },
)
