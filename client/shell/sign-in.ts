/** The cookie in which the browser keeps the token, for pictures and downloads, and for pages that open. */
import { publicSubdomain } from '#shared/apps/apps'
import { isGuestFrame } from '#shared/people/guest-frame'

const ninetyDays = 90 * 86_400

/** Published lists lie there. Nobody is signed in on that host, nor in the frame that shows how they look there. */
export const isPublicHost = (): boolean => isGuestFrame() || location.hostname.startsWith(`${publicSubdomain}.`)

export const readCookie = (): string | null => /(?:^|; )access_token=([^;]+)/.exec(document.cookie)?.[1] ?? null

/** Null takes it away. */
export function writeCookie(
  token: string | null,
  { sameSite = 'Lax', isSecure = location.protocol === 'https:' } = {},
): void {
  if (token === readCookie()) return
  // biome-ignore lint/suspicious/noDocumentCookie: the cookie store is missing on plain http, and answers too late for the first request
  document.cookie = `access_token=${token ?? ''}; Path=/; SameSite=${sameSite}; Max-Age=${token ? ninetyDays : 0}${isSecure ? '; Secure' : ''}`
}

/** Whoever is signed in with this browser. */
export const readToken = (): string | undefined => (isPublicHost() ? undefined : (readCookie() ?? undefined))
