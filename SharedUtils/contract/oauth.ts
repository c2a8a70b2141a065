/**
 * Outside applications that act for people who allowed it (RFC 6749, with RFC 7636). An application sends the person to
 * `GET auth/oauth/authorize`, gets a code at its redirect address, and trades it at `POST auth/oauth/token`. Those two
 * speak as the standard does; described here is what our own screens ask.
 */
import { commands, integer, requests, type } from '#contract/define'
import { isWebAddress, maxAddressLength } from '#contract/links'

export interface OAuthClient {
  id: number
  /** Its `client_id`. */
  uuid: string
  name: string
  url: string | null
  privacyPolicyUrl: string | null
  termsOfServiceUrl: string | null
  redirectUri: string
  /** It can't keep a secret, and proves each request with a code verifier instead. */
  isPublic: boolean
  isFirstParty: boolean
  created_at: string
}

/** The secret is told this once. A client that begins as a public one has none. */
export interface OAuthCredentials extends OAuthClient {
  client_id: string
  client_secret: string | null
}

export interface OAuthRequestData {
  client: OAuthClient
  prompt: string | null
  hasExistingToken: boolean
  redirectUri: string
  /** Goes back to the client with a refusal, too. */
  state: string | null
}

/**
 * The page goes there, so never a script: the web, or the scheme of an app, which is a domain written backwards (RFC
 * 8252).
 */
export const isRedirectAddress = (text: string): boolean =>
  !text.includes('#') &&
  (isWebAddress(text) ||
    (text.length <= maxAddressLength && /^[a-z][a-z\d-]*(\.[a-z\d-]+)+:\/\S*$/i.test(text) && URL.canParse(text)))

const isName = (given?: string) => given === undefined || (given.trim() !== '' && given.length <= 100)
const name = { type: 'string', customCheck: isName } as const
const optionalName = { type: ['string', 'absent'], customCheck: isName } as const
/** Empty is the same as null. */
const page = {
  type: ['string', 'null', 'absent'],
  customCheck: (given?: string | null) => !given || isWebAddress(given),
} as const
const pages = { privacyPolicyUrl: page, termsOfServiceUrl: page } as const
const whenNew = {
  ...pages,
  redirectUri: { type: 'string', customCheck: isRedirectAddress },
  isPublic: { type: 'boolean' },
} as const
const whenChanged = {
  ...pages,
  redirectUri: {
    type: ['string', 'absent'],
    customCheck: (given?: string) => given === undefined || isRedirectAddress(given),
  },
  isPublic: { type: ['boolean', 'absent'] },
} as const

export const oauthRequests = requests({
  'GET oauth/clients': { answer: type<OAuthClient[]>() },
  'POST oauth/clients': { body: { clientName: name, clientUrl: page, ...whenNew }, answer: type<OAuthCredentials>() },
  'PUT oauth/clients/:clientId': {
    body: { clientName: optionalName, clientUrl: page, ...whenChanged },
    answer: type<OAuthClient>(),
  },
  'POST oauth/clients/:clientId/secret': { answer: type<OAuthCredentials>() },
  'DELETE oauth/clients/:clientId': { answer: type<void>() },
  /** The clients that act for this person. */
  'GET oauth/grants': { answer: type<OAuthClient[]>() },
  'DELETE oauth/grants/:clientId': { answer: type<void>() },
  'GET oauth/requests/:requestKey': { answer: type<OAuthRequestData>() },
  'POST oauth/requests/:requestKey/authorization': { answer: type<{ redirectUri: string }>() },
})

const client = { clientId: integer } as const
const request = { requestKey: { type: 'string', isSecret: true } } as const

export const oauthCommands = commands({
  getOAuthClientsForSelf: { result: type<OAuthClient[]>() },
  registerOAuthClient: { params: { name, url: page, ...whenNew }, result: type<OAuthCredentials>() },
  updateOAuthClient: {
    params: { ...client, name: optionalName, url: page, ...whenChanged },
    result: type<OAuthClient>(),
  },
  resetOAuthClientSecret: { params: client, result: type<OAuthCredentials>() },
  deleteOAuthClient: { params: client, result: type<null>() },
  getOAuthClientsWithAccessToSelf: { result: type<OAuthClient[]>() },
  disconnectOAuthClientAccess: { params: client, result: type<null>() },
  getOAuthAuthorizationRequestData: { params: request, result: type<OAuthRequestData>() },
  authorizeOAuthRequest: { params: request, result: type<{ redirectUri: string }>() },
})

declare module '#contract/define' {
  interface Requests extends OAuthRequests {}
  interface Commands extends OAuthCommands {}
}
type OAuthRequests = typeof oauthRequests
type OAuthCommands = typeof oauthCommands
