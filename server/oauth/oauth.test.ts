import { expect, onTestFinished, test, vi } from 'vitest'
import { isRedirectAddress } from '#contract/oauth'
import { openStore } from '../../sdk/sync/testing'
import { openList } from '../lists/testing'

const redirectUri = 'https://app.example.org/back?from=us'
/** The example of RFC 7636. */
const [verifier, challenge] = [
  'dBjftJeZ4CVP-mB92K27uhbUJU1p1r_wW1gFWFOEjXk',
  'E9Melhoa2OwvFrEMTJguCHaoeK1t8URWbuGJSstw-cM',
]
const proof = { code_challenge: challenge, code_challenge_method: 'S256' }
type Fields = Record<string, string>

async function open(isPublic = false) {
  const server = await openList()
  const { command, end } = await openStore({ url: server.url, token: server.signInSample() })
  onTestFinished(end)
  const client = await command('registerOAuthClient', { name: 'Planner', url: '', redirectUri, isPublic })
  const { client_id, client_secret } = client

  async function begin(fields: Fields = {}) {
    const query = new URLSearchParams({
      response_type: 'code',
      client_id,
      redirect_uri: redirectUri,
      state: 'a b',
      ...fields,
    })
    const location = (
      await fetch(`${server.url}/api/v1/auth/oauth/authorize?${query}`, { redirect: 'manual' })
    ).headers.get('location')
    return location ? new URL(location, server.url) : undefined
  }
  const request = async (fields?: Fields) => ({
    requestKey: (await begin(fields))?.searchParams.get('requestKey') as string,
  })
  const getCode = async (fields?: Fields) =>
    new URL((await command('authorizeOAuthRequest', await request(fields))).redirectUri).searchParams.get(
      'code',
    ) as string
  async function trade(
    code: string,
    fields: Fields = {},
    headers?: Fields,
  ): Promise<{ access_token?: string; error?: string }> {
    const own = {
      grant_type: 'authorization_code',
      code,
      redirect_uri: redirectUri,
      client_id,
      client_secret: client_secret ?? '',
    }
    return (
      await fetch(`${server.url}/api/v1/oauth/token`, {
        method: 'POST',
        headers,
        body: new URLSearchParams({ ...own, ...fields }),
      })
    ).json()
  }
  const whoIs = async (token = 'none') => (await server.signIn(token)('GET auth/currentuser')).username
  return { ...server, command, client, clientId: client.id, begin, request, getCode, trade, whoIs }
}

test('a client acts for whoever agreed, until he disconnects it', async () => {
  const { command, client, clientId, request, getCode, trade, whoIs, signIn, listId, ask, list } = await open()
  const asked = await request()
  const data = await command('getOAuthAuthorizationRequestData', asked)
  expect(data).toMatchObject({
    client: { id: clientId, name: 'Planner', url: null },
    hasExistingToken: false,
    redirectUri,
  })
  expect(Object.keys(data.client).join()).not.toMatch(/secret/i)
  const back = new URL((await command('authorizeOAuthRequest', asked)).redirectUri)
  expect(Object.fromEntries(back.searchParams)).toEqual({ from: 'us', state: 'a b', code: expect.any(String) })
  await expect(command('authorizeOAuthRequest', asked)).rejects.toMatchObject({ key: 'OAUTH_REQUEST_EXPIRED' })

  const authorization = `Basic ${btoa(`${client.client_id}:${client.client_secret}`)}`
  const { access_token } = await trade(
    back.searchParams.get('code') as string,
    { client_id: '', client_secret: '' },
    { authorization },
  )
  expect(await whoIs(access_token)).toBe('mara')
  expect(await command('getOAuthClientsWithAccessToSelf', undefined)).toMatchObject([{ id: clientId }])
  expect(await command('getOAuthAuthorizationRequestData', await request())).toMatchObject({ hasExistingToken: true })
  expect(await signIn(access_token)('POST oauth/requests/:requestKey/authorization', await request())).toMatchObject({
    error: { code: 'A5' },
  })
  await signIn(access_token)('POST webhooks', {
    listId,
    provider: 'planner',
    triggerType: 0,
    url: 'https://app.example.org/hook',
  })
  expect(await ask('GET lists/:listAllId/webhooks', list)).toHaveLength(1)

  const saved = await getCode()
  await command('disconnectOAuthClientAccess', { clientId })
  expect([await whoIs(access_token), await trade(saved)]).toEqual([undefined, { error: 'invalid_grant' }])
  expect([
    await command('getOAuthClientsWithAccessToSelf', undefined),
    await ask('GET lists/:listAllId/webhooks', list),
  ]).toEqual([[], []])
})

test('a faulty request leads back to the client, and never anywhere else', async () => {
  const { begin } = await open(true)
  for (const [fields, expected] of [
    [{ ...proof, client_id: 'other' }, undefined],
    [{ ...proof, redirect_uri: `${redirectUri}&more` }, undefined],
    [{ response_type: 'token', redirect_uri: 'https://thief.example.org/' }, undefined],
    [{ ...proof, response_type: 'token' }, 'unsupported_response_type'],
    [{}, 'invalid_request'],
    [{ ...proof, code_challenge_method: 'plain' }, 'invalid_request'],
  ] as [Fields, string?][])
    expect((await begin(fields))?.href, JSON.stringify(fields)).toBe(
      expected && `${redirectUri}&error=${expected}&state=a+b`,
    )
})

test('a code holds once, for a short while, and for its own client at its own address', async () => {
  const { command, getCode, trade, whoIs } = await open()
  const other = await command('registerOAuthClient', { name: 'Other', redirectUri, isPublic: false })
  const code = await getCode()
  for (const [fields, error] of [
    [{ client_secret: '' }, 'invalid_client'],
    [{ client_secret: other.client_secret }, 'invalid_client'],
    [{ client_id: other.client_id, client_secret: other.client_secret }, 'invalid_grant'],
    [{ redirect_uri: 'https://app.example.org/back' }, 'invalid_grant'],
    [{ code: `${code}x` }, 'invalid_grant'],
    [{ code_verifier: verifier }, 'invalid_grant'],
    [{ grant_type: 'password' }, 'unsupported_grant_type'],
  ] as [Fields, string][])
    expect(await trade(code, fields), JSON.stringify(fields)).toEqual({ error })

  const { access_token } = await trade(code)
  expect(await whoIs(access_token)).toBe('mara')
  expect([await trade(code), await whoIs(access_token)]).toEqual([{ error: 'invalid_grant' }, undefined])

  const late = await getCode()
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 6 * 60_000)
  onTestFinished(() => clock.mockRestore())
  expect(await trade(late)).toEqual({ error: 'invalid_grant' })
})

test('a public client proves that the code is its own', async () => {
  const { client, getCode, trade, whoIs } = await open(true)
  const code = await getCode(proof)
  expect([
    client.client_secret,
    (await trade(code)).error,
    (await trade(code, { code_verifier: challenge })).error,
  ]).toEqual([null, 'invalid_grant', 'invalid_grant'])
  expect(await whoIs((await trade(code, { code_verifier: verifier })).access_token)).toBe('mara')
})

test('only its owner changes a client; its secret ends with the next, its tokens with itself', async () => {
  const { command, clientId, getCode, trade, whoIs, share } = await open()
  const { ask } = await share('jonas')
  const refused = [
    await ask('PUT oauth/clients/:clientId', { redirectUri: 'https://thief.example.org/' }, { clientId }),
    await ask('POST oauth/clients/:clientId/secret', { clientId }),
    await ask('DELETE oauth/clients/:clientId', { clientId }),
  ]
  expect(refused).toMatchObject(refused.map(() => ({ error: { statusCode: 404 } })))
  expect(await ask('GET oauth/clients')).toEqual([])

  await command('updateOAuthClient', {
    clientId,
    url: 'https://app.example.org/',
    termsOfServiceUrl: 'https://app.example.org/terms',
  })
  await command('updateOAuthClient', { clientId, name: 'Plans', url: null })
  expect(await command('getOAuthClientsForSelf', undefined)).toMatchObject([
    { name: 'Plans', url: null, termsOfServiceUrl: 'https://app.example.org/terms' },
  ])

  const { client_secret } = await command('resetOAuthClientSecret', { clientId })
  const code = await getCode()
  expect(await trade(code)).toEqual({ error: 'invalid_client' })
  const { access_token } = await trade(code, { client_secret: client_secret as string })
  expect(await whoIs(access_token)).toBe('mara')
  await command('deleteOAuthClient', { clientId })
  expect(await whoIs(access_token)).toBeUndefined()
})

test('a redirect address leads to the web or to an app', () => {
  const good = ['https://example.org/a?b', 'http://127.0.0.1:8080/', 'org.example.app:/back']
  const bad = [
    'javascript:alert(1)//a.b:/',
    'data:text/html,a',
    ' https://example.org',
    'https://example.org/#a',
    '/back',
    '',
  ]
  expect([...good, ...bad].filter(isRedirectAddress)).toEqual(good)
})
