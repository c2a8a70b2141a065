import { defineTables } from '../tables'

/** Who gave the address of somebody who had no account yet, and which one that was. */
export default defineTables(
  'inviters',
  [
    'CREATE TABLE inviters (userId INTEGER PRIMARY KEY REFERENCES users, inviterId INTEGER NOT NULL REFERENCES users) STRICT',
    `ALTER TABLE inviters ADD COLUMN email TEXT;
    UPDATE inviters SET email = (SELECT email FROM emails WHERE emails.userId = inviters.userId ORDER BY id LIMIT 1)
      WHERE userId IN (SELECT id FROM users WHERE registered_at IS NULL)`,
  ],
  { after: ['users'] },
)
