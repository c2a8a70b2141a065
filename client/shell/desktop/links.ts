/**
 * The window of the desktop app has neither an address bar nor a way back: another site in it would take the place of the
 * app. Whatever leads to one opens in the system's browser.
 */
import { carryOut, type Needs, type Scope, text } from '#client/core'
import { isConfirmed } from '#client/ui'

interface NavigateEvent extends Event {
  readonly destination: { readonly url: string }
}

/** Of another site or another app. What the page itself has made, such as a download, stays with the window. */
function isForeign(address: string): boolean {
  const { protocol, origin } = new URL(address, location.href)
  return !['blob:', 'data:', 'javascript:', 'about:'].includes(protocol) && origin !== location.origin
}

/** Any other address starts a program, with what somebody else has written for it. */
const opensAtOnce = /^(?:https?|mailto|tel|sms):/i

export function keepForeignLinksOutside(
  scope: Scope,
  { TavrikConfirmService: confirming }: Needs<'TavrikConfirmService'>,
  openUrl: (url: string) => unknown,
): void {
  async function leave(address: string): Promise<void> {
    const ask = () =>
      confirming.confirm({
        title: text('OPEN_PROGRAM.TITLE'),
        text: address,
        okButtonText: text('OPEN_PROGRAM.OK'),
      })
    if (opensAtOnce.test(address) || (await isConfirmed(ask()))) await openUrl(address)
  }
  scope.listen<MouseEvent>(window, 'click', leaveByLink)
  scope.listen<MouseEvent>(window, 'auxclick', leaveByLink)
  function leaveByLink(event: MouseEvent): void {
    const link = event.composedPath().find(element => element instanceof HTMLAnchorElement)
    if (event.defaultPrevented || event.button > 1 || !link?.href || !isForeign(link.href)) return
    event.preventDefault()
    carryOut(leave(link.href))
  }
  // Scripts and forms lead away, too, and so does a link whose click was kept from the window.
  const { navigation } = globalThis as { navigation?: EventTarget }
  if (!navigation) return
  scope.listen<NavigateEvent>(navigation, 'navigate', event => {
    if (!event.cancelable || !isForeign(event.destination.url)) return
    event.preventDefault()
    carryOut(leave(event.destination.url))
  })
}
