import { defineTables } from '../tables'

export default defineTables(
  'connections',
  [
    `ALTER TABLE sessions ADD COLUMN delegate TEXT;
    CREATE TABLE providers (
      uuid TEXT PRIMARY KEY, userId INTEGER NOT NULL REFERENCES users, provider TEXT NOT NULL, providerId TEXT NOT NULL, UNIQUE (provider, providerId)) STRICT;
    CREATE INDEX providersOfUser ON providers (userId);
    CREATE TABLE newsletterReaders (userId INTEGER PRIMARY KEY REFERENCES users, subscribed_at TEXT NOT NULL) STRICT;
    CREATE TABLE phones (
      deviceToken TEXT PRIMARY KEY, sessionId INTEGER NOT NULL UNIQUE REFERENCES sessions ON DELETE CASCADE,
      operatingSystem TEXT NOT NULL, appType TEXT NOT NULL) STRICT`,
  ],
  { after: ['users'] },
)
