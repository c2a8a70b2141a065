import { TavrikError } from '#shared/errors/errors'
import { browserCookie } from '../accounts/browser-cookie'
import { readNextPath } from '../accounts/links'
import { signInAs } from '../accounts/sign-in'
import { hashOf } from '../accounts/tokens'
import { type AnyCall, defineHttp } from '../routes'
import { appTypeAt, findAppHosts } from './app-hosts'
import { issueArrival, lifetimeMs, takeArrival } from './arrivals'

const arriving = browserCookie('app_arrival', lifetimeMs)

/** To another host of this server. */
function leadTo({ request }: AnyCall, hostname: string, path: string, query?: Record<string, string>): Response {
  const { port } = new URL(request.url)
  const location = `//${hostname}${port && `:${port}`}${path}${query ? `?${new URLSearchParams(query)}` : ''}`
  return new Response(null, { status: 303, headers: { location, 'cache-control': 'no-store' } })
}

/** The host of this app for whoever is at the other host. */
function findHost({ runtime }: AnyCall, appType: string, at: string): string | undefined {
  const url = `http://${at}`
  const hosts = URL.canParse(url) && new URL(url).hostname === at ? findAppHosts(runtime, new URL(url)) : {}
  return new Map(Object.entries(hosts)).get(appType)
}

/**
 * The way to another app of the suite. Browsers keep a session for one host, so a key that works once signs people in
 * at the other. It opens nothing in other browsers, or people could be led into the account of somebody else: the way
 * leads there for a cookie, back for the key, and there again.
 */
export default defineHttp({
  'GET auth/apps/:appType': call => {
    const { database, caller, path, request } = call
    const here = new URL(request.url)
    const hostname = findHost(call, String(path.appType), here.hostname)
    if (!hostname) throw new TavrikError('NOT_FOUND')
    const next = readNextPath(call)
    // What only acts for somebody stays within its own rights.
    if (!caller.user || caller.delegate || !caller.sessionId) return leadTo(call, hostname, next)
    const browser = here.searchParams.get('browser')
    const key = browser && /^[\w-]{43}$/.test(browser) && { key: issueArrival(database, caller.sessionId, browser) }
    return leadTo(call, hostname, `/api/v1/auth/arrivals/${here.hostname}`, { next, ...key })
  },
  'GET auth/arrivals/:from': call => {
    const { database, user, path, request } = call
    const here = new URL(request.url)
    const from = String(path.from)
    const appType = appTypeAt(here.hostname)
    if (findHost(call, appType, from) !== here.hostname) throw new TavrikError('NOT_FOUND')
    const next = readNextPath(call)
    const key = here.searchParams.get('key')
    if (!key) return leadTo(call, from, `/api/v1/auth/apps/${appType}`, { next, browser: hashOf(arriving.give(call)) })
    try {
      const { userId, suite } = takeArrival(database, key, arriving.read(call))
      // Whoever comes back to an app has a session there already.
      if (user?.id !== userId) signInAs(call, userId, suite)
    } catch (error) {
      if (!(error instanceof TavrikError)) throw error
      // Opened again: whoever is in already gets on, and all others read there why they have to sign in.
      return leadTo(call, here.hostname, '/login', { errorCode: String(error.toRecord().code) })
    }
    return leadTo(call, here.hostname, next)
  },
})
