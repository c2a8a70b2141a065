import { defineTables } from '../tables'

const allowed = (provider: string) =>
  `ALTER TABLE organizations ADD COLUMN canUsersLoginWith${provider} INTEGER NOT NULL DEFAULT 1;`

export default defineTables(
  'identity',
  [
    `ALTER TABLE organizations ADD COLUMN samlIsEnabled INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE organizations ADD COLUMN samlLoginUrl TEXT;
    ALTER TABLE organizations ADD COLUMN samlEntityId TEXT;
    ALTER TABLE organizations ADD COLUMN samlCertificate TEXT;
    ALTER TABLE organizations ADD COLUMN samlProvisionUsers INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE organizations ADD COLUMN scimIsEnabled INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE organizations ADD COLUMN scimSecretCreated_at TEXT;
    ${['Google', 'Apple', 'Microsoft', 'Facebook', 'Trello'].map(allowed).join('\n')}`,

    `ALTER TABLE organizations ADD COLUMN samlSetBy INTEGER REFERENCES users;
    CREATE TABLE outsideSignIns (
      name TEXT PRIMARY KEY, hash TEXT NOT NULL, browser TEXT, redirectUrl TEXT NOT NULL, source TEXT NOT NULL,
      secrets TEXT, userId INTEGER REFERENCES users, expires_at INTEGER NOT NULL) STRICT;
    CREATE TABLE samlMessages (id TEXT PRIMARY KEY, value TEXT NOT NULL, expires_at INTEGER NOT NULL) STRICT`,

    // Each setting is answered for by itself. `samlSetBy` is about the address from now on.
    `ALTER TABLE organizations ADD COLUMN samlEntitySetBy INTEGER REFERENCES users;
    ALTER TABLE organizations ADD COLUMN samlCertificateSetBy INTEGER REFERENCES users;
    UPDATE organizations SET samlEntitySetBy = samlSetBy, samlCertificateSetBy = samlSetBy`,
  ],
  { after: ['organizations'] },
)
