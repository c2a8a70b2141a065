import { defineTables } from '../tables'

const time = "strftime('%Y-%m-%dT%H:%M:%fZ', max(used_at) / 1000.0, 'unixepoch')"

export default defineTables(
  'visits',
  [
    // The days, in UTC, on which somebody used an account, and when that was last. Programs that act for people don't count.
    `CREATE TABLE activeDays (
      userId INTEGER NOT NULL REFERENCES users, day TEXT NOT NULL, last_at TEXT NOT NULL, PRIMARY KEY (userId, day)) STRICT, WITHOUT ROWID;
    CREATE INDEX usersOfDay ON activeDays (day);
    INSERT INTO activeDays (userId, day, last_at) SELECT userId, date(used_at / 1000, 'unixepoch'), ${time} FROM sessions
      WHERE userId IS NOT NULL AND delegate IS NULL GROUP BY 1, 2;

    -- How an account came to be, where it was not by itself. Who was invited by a colleague stands in "inviters".
    CREATE TABLE accountOrigins (userId INTEGER PRIMARY KEY REFERENCES users, provider TEXT NOT NULL, inviterId INTEGER REFERENCES users) STRICT`,
  ],
  { after: ['users', 'connections'] },
)
