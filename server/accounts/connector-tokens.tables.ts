import { defineTables } from '../tables'

/** With these the person's own browser asks other tools, from which it imports. */
export default defineTables(
  'connectorTokens',
  [
    `CREATE TABLE connectorTokens (
      userId INTEGER NOT NULL REFERENCES users ON DELETE CASCADE, name TEXT NOT NULL, token TEXT NOT NULL, PRIMARY KEY (userId, name)) STRICT, WITHOUT ROWID`,
  ],
  { after: ['users'] },
)
