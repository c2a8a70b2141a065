/**
 * From a client's request to its token: the request waits for a person, their consent makes a code, and the code is
 * traded once.
 */
import type { AllId } from '#contract/define'
import type { OAuthRequestData } from '#contract/oauth'
import { TavrikError } from '#shared/errors/errors'
import { openSession } from '../accounts/sessions'
import { hashOf, makeToken, readToken } from '../accounts/tokens'
import { type Table, table } from '../core/table'
import type { Database } from '../runtime'
import { clients, type StoredClient, showClient } from './clients'

interface GrantRequest {
  clientId: number
  redirectUri: string
  /** The hash of the code verifier. */
  challenge: string | null
}
interface Request extends GrantRequest {
  state: string | null
  prompt: string | null
}
/** The session in which the person agreed: a code ends with it. */
interface Consent {
  userId: number
  sessionId: number
}
/** Found by a secret, for a while. */
interface HashedCode {
  name: string
  hash: string
  expires_at: number
}
const requests = table<Request & HashedCode>('oauthRequests')
const codes = table<GrantRequest & Consent & HashedCode & { tokenName: string | null }>('oauthCodes')

/** A request leaves time for signing in, or for registering. */
const [requestHoldsFor, codeHoldsFor] = [30 * 60_000, 5 * 60_000]
/** Of one client for one person; then the one goes that has rested longest. */
const maxTokens = 20

function keep(
  database: Database,
  name: 'oauthRequests' | 'oauthCodes',
  holdsFor: number,
  values: Request | (GrantRequest & Consent),
): string {
  const { token, ...kept } = makeToken()
  const row = { ...values, ...kept, expires_at: Date.now() + holdsFor }
  const columns = Object.keys(row)
  database.prepare(`DELETE FROM ${name} WHERE expires_at < ?`).run(Date.now())
  database
    .prepare(`INSERT INTO ${name} (${columns.join()}) VALUES (${columns.map(() => '?').join()})`)
    .run(...Object.values(row))
  return token
}

function find<Row extends HashedCode>(database: Database, rows: Table<Row>, token: string): Row | undefined {
  const { name, fits } = readToken(token)
  return rows.findAll(database, 'name = ? AND expires_at > ?', name, Date.now()).find(({ hash }) => fits(hash))
}

/** The client's own query stays. */
export function answerAt(redirectUri: string, values: Record<string, string | null>): string {
  const url = new URL(redirectUri)
  for (const [name, value] of Object.entries(values)) if (value !== null) url.searchParams.set(name, value)
  return url.href
}

export const openRequest = (database: Database, request: Request): string =>
  keep(database, 'oauthRequests', requestHoldsFor, request)

function getRequest(database: Database, requestKey: string): Request & HashedCode {
  const request = find(database, requests, requestKey)
  // Its owner may have taken the address back meanwhile.
  if (!request || clients.get(database, request.clientId).redirectUri !== request.redirectUri)
    throw new TavrikError('OAUTH_REQUEST_EXPIRED')
  return request
}

export const findConnected = (database: Database, userId: number): StoredClient[] =>
  clients.findAll(database, 'id IN (SELECT clientId FROM sessions WHERE userId = ?) ORDER BY name', userId)

export function readRequest(database: Database, userId: number, requestKey: string): OAuthRequestData {
  const { clientId, redirectUri, state, prompt } = getRequest(database, requestKey)
  const hasExistingToken = findConnected(database, userId).some(({ id }) => id === clientId)
  return { client: showClient(clients.get(database, clientId)), prompt, hasExistingToken, redirectUri, state }
}

/** Gives the address at which the client gets its code. */
export function authorize(database: Database, consent: Consent, requestKey: string): string {
  const { name, clientId, redirectUri, challenge, state } = getRequest(database, requestKey)
  database.prepare('DELETE FROM oauthRequests WHERE name = ?').run(name)
  return answerAt(redirectUri, {
    code: keep(database, 'oauthCodes', codeHoldsFor, { ...consent, clientId, redirectUri, challenge }),
    state,
  })
}

/**
 * Nothing for a code that does not hold. One that comes a second time was stolen, by this caller or the first: its
 * token ends.
 */
export function trade(
  database: Database,
  client: StoredClient,
  given: { code: string; redirectUri?: string; verifier?: string },
): string | undefined {
  const code = find(database, codes, given.code)
  if (code?.clientId !== client.id || code.redirectUri !== given.redirectUri) return undefined
  // A verifier without a challenge means that somebody took the challenge out of the request.
  const isProved = code.challenge
    ? hashOf(given.verifier ?? '') === code.challenge
    : !client.isPublic && !given.verifier
  if (!isProved) return undefined
  if (code.tokenName) {
    database.prepare('DELETE FROM sessions WHERE name = ?').run(code.tokenName)
    return undefined
  }
  const token = openSession(database, { userId: code.userId, device: '', delegate: 'oauthClient', clientId: client.id })
  database.prepare('UPDATE oauthCodes SET tokenName = ? WHERE name = ?').run(readToken(token).name, code.name)
  database
    .prepare(
      'DELETE FROM sessions WHERE id IN (SELECT id FROM sessions WHERE userId = ? AND clientId = ? ORDER BY used_at DESC, id DESC LIMIT -1 OFFSET ?)',
    )
    .run(code.userId, client.id, maxTokens)
  return token
}

/** Of an application that has no part in the person's account nobody learns by this whether it exists. */
export function disconnect(database: Database, userId: number, clientAllId: AllId): void {
  const ofClient = 'clientId IN (SELECT id FROM oauthClients WHERE ? IN (id, uuid))'
  for (const name of ['oauthCodes', 'sessions'])
    database.prepare(`DELETE FROM ${name} WHERE userId = ? AND ${ofClient}`).run(userId, clientAllId)
}
