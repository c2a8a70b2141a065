import { defineTables } from '../tables'

const ofClient = 'clientId INTEGER NOT NULL REFERENCES oauthClients ON DELETE CASCADE'
const secret = 'name TEXT PRIMARY KEY, hash TEXT NOT NULL, expires_at INTEGER NOT NULL'

export default defineTables(
  'oauth',
  [
    // A client's tokens are sessions: that it holds one is all that says that it was allowed in.
    `CREATE TABLE oauthClients (
      id INTEGER PRIMARY KEY AUTOINCREMENT, uuid TEXT NOT NULL UNIQUE, userId INTEGER NOT NULL REFERENCES users, name TEXT NOT NULL, url TEXT,
      privacyPolicyUrl TEXT, termsOfServiceUrl TEXT, redirectUri TEXT NOT NULL, isPublic INTEGER NOT NULL, isFirstParty INTEGER NOT NULL,
      secretHash TEXT, created_at TEXT NOT NULL) STRICT;
    ALTER TABLE sessions ADD COLUMN clientId INTEGER REFERENCES oauthClients ON DELETE CASCADE;
    CREATE TABLE oauthRequests (${secret}, ${ofClient}, redirectUri TEXT NOT NULL, challenge TEXT, state TEXT, prompt TEXT) STRICT;
    CREATE TABLE oauthCodes (
      ${secret}, ${ofClient}, redirectUri TEXT NOT NULL, challenge TEXT, userId INTEGER NOT NULL REFERENCES users,
      sessionId INTEGER NOT NULL REFERENCES sessions ON DELETE CASCADE, tokenName TEXT) STRICT`,
  ],
  { after: ['users'] },
)
