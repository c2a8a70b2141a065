/**
 * Asks another service for its permission, in a window beside the page. The user says yes over there, and the window
 * hands the token to the page that has opened it. Nothing of it is stored on the way.
 *
 * One address is the beginning and the way back. What the way back needs lies in a cookie, so only the browser that has
 * begun can end it, also after a restart of the server.
 */
import { randomBytes } from 'node:crypto'
import * as client from 'openid-client'
import { TavrikError } from '#shared/errors/errors'
import { originOf } from '../accounts/links'
import { log } from '../log'
import type { HttpCall } from '../routes'
import { translatorFor } from '../texts'

export interface GrantingService {
  /** As people know it. */
  name: string
  /** Where the user is asked, and where a code is traded for a token (RFC 6749). */
  authorizeUrl: string
  tokenUrl: string
  clientId: string
  clientSecret: string
  scope?: string
  /** Further parameters of the address where the user is asked. */
  parameters?: Record<string, string>
  /** What the page gets of what the service hands out. Without it that is the access token. */
  choose?: (tokens: { access_token: string; refresh_token?: string }) => string | undefined
}

/** In seconds. Signing in over there may take a while. */
const lifetime = 15 * 60
const cookieName = 'tavrik_grant'

/** For the page that opened it, and for no other site. An empty token says that there is none. */
function handOver(token: string, origin: string, sentence: string): Response {
  const nonce = randomBytes(16).toString('base64')
  const written = [token, origin].map(value => JSON.stringify(value).replaceAll('<', '\\u003c')).join()
  const html = `<!doctype html><meta charset="utf-8"><title>Tavrik</title><p>${sentence}</p><script nonce="${nonce}">opener?.postMessage(${written})</script>`
  return new Response(html, {
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'cache-control': 'no-store',
      'referrer-policy': 'no-referrer',
      'content-security-policy': `default-src 'none'; script-src 'nonce-${nonce}'; frame-ancestors 'none'`,
    },
  })
}

function configure({ authorizeUrl, tokenUrl, clientId, clientSecret }: GrantingService): client.Configuration {
  const server = {
    issuer: new URL(authorizeUrl).origin,
    authorization_endpoint: authorizeUrl,
    token_endpoint: tokenUrl,
  }
  const configuration = new client.Configuration(server, clientId, clientSecret)
  // Whoever runs the server has written the address.
  if (tokenUrl.startsWith('http:')) client.allowInsecureRequests(configuration)
  return configuration
}

export async function answerGrantWindow(call: HttpCall, service: GrantingService): Promise<Response> {
  const { request, headers } = call
  const asked = new URL(request.url)
  const origin = originOf(call)
  const here = origin + asked.pathname
  const cookie = (value: string, age: number) =>
    headers.append(
      'Set-Cookie',
      `${cookieName}=${value}; Path=${asked.pathname}; Max-Age=${age}; HttpOnly; SameSite=Lax${origin.startsWith('https:') ? '; Secure' : ''}`,
    )
  const configuration = configure(service)
  const isWayBack = ['code', 'error'].some(name => asked.searchParams.has(name))

  if (!isWayBack) {
    if (!call.user) throw new TavrikError('UNAUTHENTICATED')
    const state = client.randomState()
    const verifier = client.randomPKCECodeVerifier()
    cookie(`${state}.${verifier}`, lifetime)
    const address = client.buildAuthorizationUrl(configuration, {
      redirect_uri: here,
      ...(service.scope && { scope: service.scope }),
      state,
      code_challenge: await client.calculatePKCECodeChallenge(verifier),
      code_challenge_method: 'S256',
      ...service.parameters,
    })
    return new Response(null, { status: 302, headers: { location: address.href, 'cache-control': 'no-store' } })
  }

  const translate = translatorFor(call.user)
  const [, state = '', verifier = ''] =
    new RegExp(`(?:^|; )${cookieName}=([^.;]+)\\.([^;]+)`).exec(request.headers.get('cookie') ?? '') ?? []
  cookie('', 0)
  try {
    const tokens = await client.authorizationCodeGrant(configuration, new URL(here + asked.search), {
      expectedState: state || client.randomState(),
      pkceCodeVerifier: verifier,
    })
    const { choose = ({ access_token }) => access_token } = service
    return handOver(choose(tokens) ?? '', origin, translate('GRANT_WINDOW.DONE'))
  } catch (error) {
    if (asked.searchParams.has('code')) log(`The permission of ${service.name}`, error)
    return handOver('', origin, translate('GRANT_WINDOW.FAILED', { service: service.name }))
  }
}
