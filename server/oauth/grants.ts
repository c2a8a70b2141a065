/**
 * From a client's request to its token: the request waits for a person, their consent makes a code, and the code is
 * traded once.
 */
import type { AllId } from '#contract/define'
import type { OAuthRequestData } from '#contract/oauth'
import { TavrikError } from '#shared/errors/errors'
import { openSession } from '../accounts/sessions'
import { hashOf, readToken, recordsByToken } from '../accounts/tokens'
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
const requests = recordsByToken<Request>('oauthRequests')
const codes = recordsByToken<GrantRequest & Consent & { tokenName?: string | null }>('oauthCodes')

/** A request leaves time for signing in, or for registering. */
const [requestHoldsFor, codeHoldsFor] = [30 * 60_000, 5 * 60_000]
/** Of one client for one person; then the one goes that has rested longest. */
const maxTokens = 20

/** The client's own query stays. */
export function answerAt(redirectUri: string, values: Record<string, string | null>): string {
  const url = new URL(redirectUri)
  for (const [name, value] of Object.entries(values)) if (value !== null) url.searchParams.set(name, value)
  return url.href
}

export const openRequest = (database: Database, request: Request): string =>
  requests.add(database, request, requestHoldsFor)

function getRequest(database: Database, requestKey: string) {
  const request = requests.find(database, requestKey)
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
  const request = getRequest(database, requestKey)
  const { clientId, redirectUri, challenge, state } = request
  requests.remove(database, request)
  return answerAt(redirectUri, {
    code: codes.add(database, { ...consent, clientId, redirectUri, challenge }, codeHoldsFor),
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
  const code = codes.find(database, given.code)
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
