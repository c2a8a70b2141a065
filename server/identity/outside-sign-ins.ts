/**
 * Somebody on the way to another site that signs them in, and back. The way ends with a code in the address of the
 * sign-in screen, which trades it for a token.
 *
 * Always true: a code lets only that browser or app in which the way began, so nobody can be sent a link that signs them
 * in as somebody else. Apps leave the way to the system's browser and wait at an address of their own, so no cookie knows
 * them again: they keep a secret, set out with its hash, and bring it with the code.
 */
import { TavrikError } from '#shared/errors/errors'
import { browserCookie } from '../accounts/browser-cookie'
import { originOf } from '../accounts/links'
import { hashOf, readToken, recordsByToken } from '../accounts/tokens'
import type { AnyCall } from '../routes'

const minute = 60_000
/** Some people look for their phone first. */
const wayMs = 60 * minute
const codeMs = 2 * minute
/** Anybody can set out. */
const maxWays = 50_000
const joiningMs = 10 * minute

interface SignInAttempt {
  /** Which site signs them in, such as "saml 5" or "google". */
  source: string
  redirectUrl: string
  /** What only this server may know until they are back. */
  secrets?: object
}
type StoredWay = { hash: string; browser: string | null; userId: number | null; secrets: string | null } & Pick<
  SignInAttempt,
  'redirectUrl'
>

const ways = recordsByToken('outsideSignIns')
const onTheirWay = browserCookie('outside_sign_in', wayMs + codeMs)

const ofApp = (hash: string) => `app ${hash}`

/** Pages on plain http can't make a hash, and hide nothing from the network anyway. */
function readApp(asked: URLSearchParams): string {
  const secret = asked.get('appSecret')
  const hash = secret ? hashOf(secret) : asked.get('appSecretHash')
  if (!hash || !/^[\w-]{43}$/.test(hash)) throw new TavrikError('BAD_REQUEST', 'appSecretHash is missing')
  return ofApp(hash)
}

const isOwnMachine = ({ protocol, hostname }: URL) =>
  protocol === 'http:' && ['127.0.0.1', 'localhost', '[::1]'].includes(hostname)

/** The phone app opens addresses of a scheme of its own. */
const isPhoneApp = ({ protocol, host }: URL) => host === '' && /^tavrik-\w+:$/.test(protocol)

/** Only the sign-in screen of this server, or an app on the person's own machine. */
function checkRedirect(call: AnyCall, given: string | null): { redirectUrl: string; isHere: boolean } {
  if (!given) return { redirectUrl: `${originOf(call)}/login`, isHere: true }
  const url = URL.canParse(given) && given.length <= 2000 ? new URL(given) : undefined
  const isHere = [originOf(call), call.request.url].some(own => new URL(own).host === url?.host)
  const isWeb = url && /^https?:$/.test(url.protocol) && !url.username && !url.password
  const isScreen = url?.pathname === '/login'
  if (!url || !(isWeb ? (isHere && isScreen) || (!isHere && isOwnMachine(url)) : isScreen && isPhoneApp(url)))
    throw new TavrikError('BAD_REQUEST', 'redirectUrl leads elsewhere')
  url.hash = ''
  for (const name of ['code', 'errorCode']) url.searchParams.delete(name)
  return { redirectUrl: url.href, isHere }
}

function keep(
  { database }: AnyCall,
  { secrets, ...way }: SignInAttempt & { browser: string | null; userId?: number },
  lastsMs: number,
) {
  database.prepare('DELETE FROM outsideSignIns WHERE rowid <= (SELECT max(rowid) FROM outsideSignIns) - ?').run(maxWays)
  return ways.add(database, { ...way, secrets: JSON.stringify(secrets ?? null) }, lastsMs)
}

/** It serves once, whether it fits or not. */
function take({ database }: AnyCall, token: string, source: string): StoredWay | undefined {
  const { name, fits } = readToken(token)
  const way = database
    .prepare('DELETE FROM outsideSignIns WHERE name = ? AND source = ? AND expires_at > ? RETURNING *')
    .get(name, source, Date.now()) as StoredWay | undefined
  return way && fits(way.hash) ? way : undefined
}

/** Returns the state that the other site has to give back. */
export function beginSignIn(call: AnyCall, way: Omit<SignInAttempt, 'redirectUrl'>): string {
  const asked = new URL(call.request.url).searchParams
  const { redirectUrl, isHere } = checkRedirect(call, asked.get('redirectUrl'))
  const secrets = { ...way.secrets, language: asked.get('language')?.slice(0, 20) ?? 'en' }
  if (!isHere) return keep(call, { ...way, secrets, redirectUrl, browser: readApp(asked) }, wayMs)
  return keep(call, { ...way, secrets, redirectUrl, browser: hashOf(onTheirWay.give(call)) }, wayMs)
}

/** An account at another site, which the owner of an account here may join to it. */
interface Joining {
  provider: string
  providerId: string
}

export interface SignInReturn<Secrets> {
  secrets: Secrets & {
    /** Of the screen from which they set out. */
    language: string
  }
  /** Back to the screen, which signs this person in. */
  letIn(userId: number): Response
  refuse(error: TavrikError): Response
  /** Back as they came. */
  leave(): Response
  /** Whoever signs in with this person's password next, in the same browser, joins the two accounts. */
  offerJoining(userId: number, joining: Joining): void
}

/** Nothing, when nobody has set out with this state. */
export function endSignIn<Secrets>(call: AnyCall, state: string, source: string): SignInReturn<Secrets> | undefined {
  const way = take(call, state, source)
  if (!way) return undefined
  const { redirectUrl, browser } = way
  return {
    secrets: JSON.parse(way.secrets ?? 'null'),
    letIn: userId =>
      goBack(redirectUrl, { code: keep(call, { redirectUrl, browser, userId, source: 'code' }, codeMs) }),
    refuse: error => goBack(redirectUrl, { errorCode: error.toRecord().code }),
    leave: () => goTo(redirectUrl),
    offerJoining(userId, secrets) {
      if (browser) keep(call, { redirectUrl, browser, userId, source: 'joining', secrets }, joiningMs)
    },
  }
}

export function takeJoining(call: AnyCall, userId: number): Joining | undefined {
  const browser = onTheirWay.read(call)
  if (!browser) return undefined
  const kept = call.database
    .prepare(
      "DELETE FROM outsideSignIns WHERE source = 'joining' AND browser = ? AND userId = ? AND expires_at > ? RETURNING secrets",
    )
    .get(hashOf(browser), userId, Date.now()) as { secrets: string } | undefined
  return kept && JSON.parse(kept.secrets)
}

/** The person whom this code lets in. `appSecret`: of the app that asks. */
export function takeSignInCode(call: AnyCall, code: string, appSecret?: string): number | undefined {
  const way = take(call, code, 'code')
  if (!way?.userId) return undefined
  const browser = onTheirWay.read(call)
  const here = [browser && hashOf(browser), appSecret && ofApp(hashOf(appSecret))]
  if (!way.browser || !here.includes(way.browser)) throw new TavrikError('HASH_INVALID')
  return way.userId
}

export const goTo = (location: string): Response =>
  new Response(null, { status: 303, headers: { location, 'cache-control': 'no-store' } })

function goBack(redirectUrl: string, outcome: Record<string, string>): Response {
  const url = new URL(redirectUrl)
  for (const [name, value] of Object.entries(outcome)) url.searchParams.set(name, value)
  return goTo(url.href)
}

/** For whoever comes without a known state. */
export const sayAtSignIn = (call: AnyCall, error: TavrikError): Response =>
  goBack(`${originOf(call)}/login`, { errorCode: error.toRecord().code })
