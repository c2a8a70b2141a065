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
  ],
  { after: ['organizations'] },
)
