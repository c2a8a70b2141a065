import { tavrikIsOnMobile } from '../device'
import { didUserIntentToOpenContentInANewTab } from '../events/input-events'
import type { Observable, Stop } from '../reactive/observable'
import type { Scope } from '../reactive/scope'
import { isSafeAddress } from '../text/links'

interface Href {
  isDisabled$?: Observable<boolean>
  onMobile?: boolean
  /** The event of the element on which the app goes to the address itself. */
  goToHrefOn?: string
}

/**
 * Gives a link its address only when the pointer or the focus comes, for the thousands of rows whose address nobody
 * asks for.
 * It then opens in a new tab and can be copied as any link; a plain click stays the element's own business.
 */
export const lazyHref =
  (
    scope: Scope,
    getAddress: (event: Event) => string | null | undefined,
    { isDisabled$, onMobile = true, goToHrefOn }: Href = {},
  ) =>
  (element: HTMLElement): Stop | undefined => {
    if (tavrikIsOnMobile && !onMobile) return undefined
    const life = scope.child('address')
    let address: string | undefined
    const getActive = () => (isDisabled$?.getValue() ? undefined : address)
    const write = () => {
      const active = getActive()
      if (!active) return element.removeAttribute('href')
      element.setAttribute('href', active)
      element.setAttribute('rel', 'noreferrer')
    }
    const renew = (event: Event) => {
      const given = getAddress(event)
      address = given && isSafeAddress(given) ? given : undefined
      write()
      return getActive()
    }
    const openInNewTab = (event: MouseEvent) => {
      const active = renew(event)
      if (!active || !didUserIntentToOpenContentInANewTab(event)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      life.service('TavrikUrlService').openInNewTab(active)
    }
    const go = (event: Event) => {
      const active = renew(event)
      if (!active) return
      const { pathname, search, hash } = new URL(active, location.href)
      life.service('TavrikRouter').urlService.url(pathname + search + hash)
    }
    life.createEffect(write)
    for (const type of ['mousemove', 'focus', 'contextmenu']) life.listen(element, type, renew)
    life.listen(element, 'click', openInNewTab, { capture: true })
    if (goToHrefOn) life.listen(element, goToHrefOn, go)
    return () => life.end()
  }
