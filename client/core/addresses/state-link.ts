/**
 * A link to a state, written in a drawing, so that it follows what it is made of:
 *
 *     <a {...stateLink(scope, urls.getResourceState({ list }), { class: 'ui-row', activeClass: 'ui-row--open' })}>
 *
 * A click changes the screen without loading the page anew; with a key held it opens a new tab.
 */
import type { TransitionOptions } from '@uirouter/core'
import { didUserIntentToOpenContentInANewTab } from '../events/input-events'
import type { Scope } from '../reactive/scope'
import type { StateTarget } from './targets'

interface LinkSettings {
  options?: TransitionOptions
  class?: string
  /** Added while the link's address is the present one, parameters included. */
  activeClass?: string
}

/** Writing an address is slow, and every link asks for this one. */
const presentHrefs = new WeakMap<StateTarget, string | undefined>()

export function stateLink(
  scope: Scope,
  target: StateTarget,
  { options, class: usual, activeClass }: LinkSettings = {},
) {
  const urls = scope.service('TavrikUrlService')
  const href = urls.getHref(target, options)
  const present = urls.state$.getValue()
  if (!presentHrefs.has(present)) presentHrefs.set(present, urls.getHref(present))
  const isActive = href !== undefined && href === presentHrefs.get(present)
  const classNames = [usual, isActive && activeClass].filter(Boolean).join(' ')
  return {
    href,
    'aria-current': isActive ? ('page' as const) : undefined,
    ...(classNames && { class: classNames }),
    onClick(event: MouseEvent): void {
      if (event.defaultPrevented) return
      // A browser knows best whether the new tab comes to the front, or is a window.
      const isInBrowser = !scope.service('DesktopShell').openWindow && !scope.service('globals').isMobileApp
      if (isInBrowser && event.currentTarget instanceof HTMLAnchorElement && didUserIntentToOpenContentInANewTab(event))
        return
      event.preventDefault()
      void urls.goToState({ ...target, options, event })
    },
  }
}
