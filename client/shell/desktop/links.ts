/**
 * The window of the desktop app has neither an address bar nor a way back: another site in it would take the place of the
 * app. Whatever leads to one opens in the system's browser.
 */
import type { Scope } from '#client/core'

interface NavigateEvent extends Event {
  readonly destination: { readonly url: string }
}

/** Of another site or another app. What the page itself has made, such as a download, stays with the window. */
function isForeign(address: string): boolean {
  const { protocol, origin } = new URL(address, location.href)
  return !['blob:', 'data:', 'javascript:', 'about:'].includes(protocol) && origin !== location.origin
}

export function keepForeignLinksOutside(scope: Scope, openUrl: (url: string) => unknown): void {
  scope.listen<MouseEvent>(window, 'click', leaveByLink)
  scope.listen<MouseEvent>(window, 'auxclick', leaveByLink)
  function leaveByLink(event: MouseEvent): void {
    const link = event.composedPath().find(element => element instanceof HTMLAnchorElement)
    if (event.defaultPrevented || event.button > 1 || !link?.href || !isForeign(link.href)) return
    event.preventDefault()
    void openUrl(link.href)
  }
  // Scripts and forms lead away, too, and so does a link whose click was kept from the window.
  const { navigation } = globalThis as { navigation?: EventTarget }
  if (!navigation) return
  scope.listen<NavigateEvent>(navigation, 'navigate', event => {
    if (!event.cancelable || !isForeign(event.destination.url)) return
    event.preventDefault()
    void openUrl(event.destination.url)
  })
}
