/** Signing in with an account of another site, over OpenID Connect or OAuth 2.0. */

import type { Configuration } from 'openid-client'
import { TavrikError } from '#shared/errors/errors'
import { isEmailAddress } from '#shared/text/email-address'
import { originOf } from '../accounts/links'
import { nameFrom } from '../accounts/names'
import type { HttpCall } from '../routes'
import { defineService } from '../service'
import { enterFromProvider } from './newcomers'
import { beginSignIn, endSignIn, goTo, type SignInReturn, sayAtSignIn } from './outside-sign-ins'
import { type Provider, providerSettings } from './provider-settings'

type Call = HttpCall<'GET auth/:provider'>
interface Secrets {
  verifier: string
  nonce?: string
}

export interface ProviderProfile {
  provider: Provider
  providerId: string
  email: string
  /** The other site has seen that somebody reads there. */
  isEmailProved: boolean
  fullname: string
}

const isOpenId = ({ protocol }: Provider) => 'issuer' in protocol

async function configure({ protocol, clientId, secret }: Provider): Promise<Configuration> {
  const { allowInsecureRequests, ClientSecretPost, Configuration, discovery } = await import('openid-client')
  const authentication = ClientSecretPost(secret)
  if ('issuer' in protocol) {
    const issuer = new URL(protocol.issuer)
    // Whoever runs the server has written this address down.
    const execute = issuer.protocol === 'http:' ? [allowInsecureRequests] : []
    return discovery(issuer, clientId, undefined, authentication, { execute, timeout: 10 })
  }
  const server = {
    issuer: new URL(protocol.authorize).origin,
    authorization_endpoint: protocol.authorize,
    token_endpoint: protocol.token,
  }
  return new Configuration(server, clientId, undefined, authentication)
}

/** Their addresses and keys seldom change. The library looks for new keys by itself. */
const configurations = defineService(() => {
  const known = new Map<string, Promise<Configuration>>()
  return (provider: Provider): Promise<Configuration> => {
    const configuration = known.get(provider.name) ?? configure(provider)
    known.set(provider.name, configuration)
    configuration.catch(() => known.delete(provider.name))
    return configuration
  }
})

function getProvider({ runtime, path }: Call): Provider {
  const provider = providerSettings(runtime).get(String(path.provider))
  if (!provider) throw new TavrikError('NOT_FOUND')
  return provider
}
const callbackOf = (call: Call, { name }: Provider) => `${originOf(call)}/api/v1/auth/${name}/callback`

export async function beginAtProvider(call: Call): Promise<Response> {
  const provider = getProvider(call)
  const client = await import('openid-client')
  const secrets: Secrets = {
    verifier: client.randomPKCECodeVerifier(),
    ...(isOpenId(provider) && { nonce: client.randomNonce() }),
  }
  const state = beginSignIn(call, { source: provider.name, secrets })
  const configuration = await configurations(call.runtime)(provider).catch(() => undefined)
  if (!configuration) return sayAtSignIn(call, new TavrikError('UNKNOWN_ERROR'))
  const language = new URL(call.request.url).searchParams.get('language')?.slice(0, 20)
  const address = client.buildAuthorizationUrl(configuration, {
    ...provider.parameters,
    redirect_uri: callbackOf(call, provider),
    state,
    code_challenge: await client.calculatePKCECodeChallenge(secrets.verifier),
    code_challenge_method: 'S256',
    ...(secrets.nonce && { nonce: secrets.nonce }),
    ...(language && { ui_locales: language }),
  })
  return goTo(address.href)
}

async function readProfile(call: Call, provider: Provider, secrets: Secrets, answer: URLSearchParams) {
  const client = await import('openid-client')
  const configuration = await configurations(call.runtime)(provider)
  const tokens = await client.authorizationCodeGrant(
    configuration,
    new URL(`${callbackOf(call, provider)}?${answer}`),
    {
      expectedState: answer.get('state') ?? undefined,
      pkceCodeVerifier: secrets.verifier,
      ...(secrets.nonce && { expectedNonce: secrets.nonce, idTokenExpected: true }),
    },
  )
  const { protocol } = provider
  if ('profile' in protocol) {
    const response = await client.fetchProtectedResource(
      configuration,
      tokens.access_token,
      new URL(protocol.profile),
      'GET',
    )
    const profile = (await response.json()) as Record<string, unknown>
    return { ...profile, sub: profile[protocol.idKey] }
  }
  const claims = tokens.claims()
  if (!claims || claims.email) return claims ?? {}
  // Some keep the token short.
  return { ...claims, ...(await client.fetchUserInfo(configuration, tokens.access_token, claims.sub)) }
}

/** Apple tells the name once, beside its answer. */
function readNameBeside(answer: URLSearchParams): string | undefined {
  try {
    const { name } = JSON.parse(answer.get('user') ?? '{}') as { name?: { firstName?: string; lastName?: string } }
    return [name?.firstName, name?.lastName].filter(part => typeof part === 'string').join(' ')
  } catch {
    return undefined
  }
}

export async function finishAtProvider(
  call: Call,
  answer: URLSearchParams,
  sayingFailure: (from: Pick<SignInReturn<object>, 'refuse'>, run: () => Promise<Response>) => Promise<Response>,
): Promise<Response> {
  const provider = getProvider(call)
  const returned = endSignIn<Secrets>(call, answer.get('state') ?? '', provider.name)
  if (!returned) return sayAtSignIn(call, new TavrikError('OAUTH_REQUEST_EXPIRED'))
  // They changed their mind there.
  if (answer.has('error')) return returned.leave()
  return sayingFailure(returned, async () => {
    const claims = (await readProfile(call, provider, returned.secrets, answer)) as Record<string, unknown>
    const { sub, email, name } = claims
    if (typeof sub !== 'string' && typeof sub !== 'number') throw new TavrikError('UNKNOWN_ERROR')
    if (typeof email !== 'string' || !isEmailAddress(email)) throw new TavrikError('OAUTH_MISSING_EMAIL')
    const candidates = [typeof name === 'string' ? name : undefined, readNameBeside(answer)]
    const profile: ProviderProfile = {
      provider,
      providerId: String(sub),
      email,
      isEmailProved: String(claims.email_verified) === 'true',
      fullname: nameFrom(candidates, email),
    }
    return returned.letIn(await enterFromProvider(call, profile, returned))
  })
}
