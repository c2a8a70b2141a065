/** The two addresses that outside applications use. They take and answer what RFC 6749 says, errors too. */
import { isPlainObject } from 'es-toolkit'
import { TavrikError } from '#shared/errors/errors'
import { readBytes } from '../core/read-bytes'
import { countAsking } from '../links/count-asking'
import { defineHttp, type HttpRoutes } from '../routes'
import { findByClientId, isSecretRight, type StoredClient } from './clients'
import { answerAt, openRequest, trade } from './grants'

const maxBodyLength = 10_000
const maxStateLength = 2000

const goTo = (location: string) =>
  new Response(null, { status: 302, headers: { location, 'cache-control': 'no-store' } })
const answer = (body: object, status: number) =>
  Response.json(body, { status, headers: { 'cache-control': 'no-store' } })

function findFault(client: StoredClient, query: URLSearchParams): string | undefined {
  if (query.get('response_type') !== 'code') return 'unsupported_response_type'
  const challenge = query.get('code_challenge')
  const canProve =
    challenge === null
      ? !client.isPublic
      : query.get('code_challenge_method') === 'S256' && /^[\w-]{43}$/.test(challenge)
  return canProve && (query.get('state') ?? '').length <= maxStateLength ? undefined : 'invalid_request'
}

/** A form, as the standard has it, or JSON. The client's name and secret may stand in the header instead. */
async function readFields(request: Request): Promise<Record<string, string | undefined>> {
  const text = (await readBytes(request.body, maxBodyLength, () => new RangeError('The body is too long'))).toString()
  const given = request.headers.get('content-type')?.includes('json')
    ? JSON.parse(text)
    : Object.fromEntries(new URLSearchParams(text))
  const fields = Object.fromEntries(
    Object.entries(isPlainObject(given) ? given : {}).filter(([, value]) => typeof value === 'string'),
  )
  const basic = /^Basic (.+)/i.exec(request.headers.get('authorization') ?? '')?.[1]
  if (!basic) return fields
  const [client_id, client_secret] = Buffer.from(basic, 'base64').toString().split(':').map(decodeURIComponent)
  return { ...fields, client_id, client_secret }
}

const addresses = defineHttp({
  'GET oauth/authorize'(call) {
    const query = new URL(call.request.url).searchParams
    const client = findByClientId(call.database, query.get('client_id') ?? undefined)
    // Nobody is sent to an address that is not the client's, not even with an error.
    if (client?.redirectUri !== query.get('redirect_uri'))
      throw new TavrikError('BAD_REQUEST', 'client_id is unknown, or redirect_uri is not its address')
    const { id: clientId, redirectUri } = client
    const state = query.get('state')
    const error = findFault(client, query)
    if (error) return goTo(answerAt(redirectUri, { error, state }))
    countAsking(call, 'oauth')
    const prompt = query.get('prompt')?.slice(0, 50) ?? null
    return goTo(
      `/oauth/consent?requestKey=${openRequest(call.database, { clientId, redirectUri, state, prompt, challenge: query.get('code_challenge') })}`,
    )
  },

  async 'POST oauth/token'({ runtime, database, request }) {
    const fields = await readFields(request).catch(() => undefined)
    if (!fields?.grant_type) return answer({ error: 'invalid_request' }, 400)
    if (fields.grant_type !== 'authorization_code') return answer({ error: 'unsupported_grant_type' }, 400)
    const client = findByClientId(database, fields.client_id)
    if (!client || !(client.isPublic || isSecretRight(client, fields.client_secret)))
      return answer({ error: 'invalid_client' }, 401)
    const given = { code: fields.code ?? '', redirectUri: fields.redirect_uri, verifier: fields.code_verifier }
    // Not counted as a guest's write: one application trades the codes of all its people from one address.
    const token = await runtime.writeAs({})(() => ({ result: trade(database, client, given) }))
    return token ? answer({ access_token: token, token_type: 'Bearer' }, 200) : answer({ error: 'invalid_grant' }, 400)
  },
})

/** Applications know them by either name. */
export default {
  ...addresses,
  'GET auth/oauth/authorize': addresses['GET oauth/authorize'],
  'POST auth/oauth/token': addresses['POST oauth/token'],
} as HttpRoutes
