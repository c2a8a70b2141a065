/** The store holds the token. Pictures and downloads need it as a cookie, and the phone app keeps a spare one. */
import { type Needs, peek } from '#client/core'
import { host } from '../platform/constants'
import { isPublicHost, readCookie, writeCookie } from '../sign-in'
import { type HeldUser, isRefusal } from './held-user'

export const spareTokenKey = 'jwt'

/** Cookies know no ports: several servers on one machine share theirs. */
const isLocalAddress = (hostname: string) => /^(192\.168\.|localhost$|127\.0\.0\.1$|\[::1\]$)/.test(hostname)

/** A frame in a page of this very site has the cookie of that one. */
function isInOwnPage(): boolean {
  try {
    return top?.origin === origin
  } catch {
    return false
  }
}

type Dependencies = Needs<'TavrikStore' | 'globals' | 'appConfig' | 'LocalStorageService' | 'TavrikGlobalEventService'>

/** `onSignedOut`: the cookie is gone, and with it the sign-in of this browser. */
export function keepTokenCopies(
  { token$, user$, isChanging }: HeldUser,
  needed: Dependencies,
  onSignedOut: () => void,
): void {
  const { TavrikStore, globals, appConfig, LocalStorageService, TavrikGlobalEventService } = needed
  const onFocus = (step: () => void) =>
    TavrikGlobalEventService.documentHasFocus$.onChange(hasFocus => hasFocus && step())

  if (globals.isMobileApp) {
    token$.onChange(token =>
      token ? LocalStorageService.setItem(spareTokenKey, token) : LocalStorageService.removeItem(spareTokenKey),
    )
  } else if (isPublicHost()) return
  else if (host.isInsideAnIframe) {
    // Partitioned, it belongs to the site around the frame: browsers that keep no other cookie there take it, and that of
    // the user's tabs stays as it is.
    if (appConfig.get('supportsMSTeamsIntegration') && !isInOwnPage())
      token$.stream(token => writeCookie(token, { sameSite: 'None; Partitioned', isSecure: true }))
  } else if (host.isInsideDesktopShell) {
    const write = () =>
      writeCookie(peek(token$), {
        sameSite: 'Strict',
        isSecure: globals.environment !== 'development' && isSecureContext,
      })
    token$.stream(write)
    onFocus(write)
  } else if (globals.serverUrl === location.origin) {
    // The server writes it where it hands out the token, but not for one that came another way, nor while nobody
    // reaches it.
    token$.onChange(token => writeCookie(token))
    if (isLocalAddress(location.hostname)) return
    const check = () => {
      const token = readCookie()
      if (token === peek(token$) || isChanging()) return
      // One that opens nothing would keep all pictures away. What fails otherwise is tried again at the next focus.
      const restore = (error: unknown) => isRefusal(error) && readCookie() === token && writeCookie(peek(token$))
      if (token) TavrikStore.loginViaToken({ token }).catch(restore)
      else if (peek(user$)) onSignedOut()
    }
    user$.onChange((user, before) => user && !before && queueMicrotask(check))
    onFocus(check)
  }
}
