/** The outside applications that people have registered. Of a secret only the hash is kept. */
import { randomBytes, timingSafeEqual } from 'node:crypto'
import type { AllId, BodyOf } from '#contract/define'
import type { OAuthClient, OAuthCredentials } from '#contract/oauth'
import type { User } from '#contract/users'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { hashOf } from '../accounts/tokens'
import { table } from '../core/table'
import type { Database } from '../runtime'

export interface StoredClient extends OAuthClient {
  userId: number
  secretHash: string | null
}
export const clients = table<StoredClient>('oauthClients', { truths: ['isPublic', 'isFirstParty'] })

const maxOfOnePerson = 100

export const showClient = ({ userId: _, secretHash: __, ...client }: StoredClient): OAuthClient => client
const withSecret = (client: StoredClient, secret: string | null): OAuthCredentials => ({
  ...showClient(client),
  client_id: client.uuid,
  client_secret: secret,
})

export const findByClientId = (database: Database, uuid: string | undefined): StoredClient | undefined =>
  clients.findAll(database, 'uuid = ?', uuid ?? '')[0]

export function getOwnClient(database: Database, user: User, allId: AllId): StoredClient {
  const client = clients.getByAllId(database, allId)
  // The platform's own are looked after by all of its administrators.
  const isOwn = client.isFirstParty ? user.isSuperAdmin : client.userId === user.id
  if (!isOwn) throw new TavrikError('NOT_FOUND')
  return client
}

const emptyAsNull = (address: string | null | undefined) => (address === '' ? null : address)
export const valuesOf = (given: BodyOf<'PUT oauth/clients/:clientId'>): Partial<StoredClient> => ({
  name: given.clientName?.trim(),
  url: emptyAsNull(given.clientUrl),
  privacyPolicyUrl: emptyAsNull(given.privacyPolicyUrl),
  termsOfServiceUrl: emptyAsNull(given.termsOfServiceUrl),
  redirectUri: given.redirectUri,
  isPublic: given.isPublic,
})

export function registerClient(
  database: Database,
  user: User,
  given: BodyOf<'POST oauth/clients'>,
  now: string,
  { isFirstParty = false } = {},
): OAuthCredentials {
  if (!isFirstParty && clients.findAll(database, 'userId = ? AND isFirstParty = 0', user.id).length >= maxOfOnePerson)
    throw new TavrikError('API_LIMIT_EXCEEDED')
  const client = clients.add(database, {
    ...valuesOf(given),
    uuid: createUUID(),
    userId: user.id,
    isFirstParty,
    created_at: now,
  } as StoredClient)
  return client.isPublic ? withSecret(client, null) : renewSecret(database, client)
}

/** The tokens that the client holds go on. */
export function renewSecret(database: Database, { id }: StoredClient): OAuthCredentials {
  const secret = randomBytes(32).toString('base64url')
  return withSecret(clients.change(database, id, { secretHash: hashOf(secret) }), secret)
}

export const isSecretRight = ({ secretHash }: StoredClient, secret = ''): boolean =>
  secretHash !== null && timingSafeEqual(Buffer.from(secretHash), Buffer.from(hashOf(secret)))
