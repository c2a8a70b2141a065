import './scroll.css'
import type { ComponentChildren } from 'preact'
import { component, device, directive, findService, tavrikIsOnMobile } from '#client/core'
import { classes } from '../styles/classes'

interface ScrollPaneProps {
  children: ComponentChildren
  class?: string
  /** Without one it scrolls both ways. */
  axis?: 'x' | 'y'
  /** Back to the top when people go to another screen or another part of it. */
  resetOnStateChange?: boolean
  alwaysShowScrollbars?: boolean
  /** There the page around it scrolls. */
  noScrollbarOnMobile?: boolean
  /** The navigation bar follows it. A name keeps its place until people come back. */
  isPrimary?: boolean | string
}

/** Where content scrolls: the bodies of dialogs, panels, lists. */
export const ScrollPane = component<ScrollPaneProps>('tavrikUiScrollpane', (props, scope) => {
  const { children$, class$, axis$, resetOnStateChange$, alwaysShowScrollbars$, noScrollbarOnMobile$, isPrimary$ } =
    props
  const scrolls = directive((pane: HTMLElement) => {
    const life = scope.child('pane')
    const isPrimary = isPrimary$.getValue()
    if (isPrimary) life.service('PrimaryScrollerService').follow(life, pane, isPrimary === true ? undefined : isPrimary)
    if (resetOnStateChange$.getValue()) {
      const router = findService(life, 'TavrikRouter')
      const stop = router?.transitionService.onSuccess({}, () => void pane.scrollTo({ top: 0 }))
      life.own(() => stop?.())
    }
    if (device.isIOS && axis$.getValue() !== 'x') life.listen(pane, 'touchstart', () => nudgeOffEdges(pane))
    return () => life.end()
  })

  return () => {
    const look = class$.getValue()
    if (noScrollbarOnMobile$.getValue() && tavrikIsOnMobile) return <div class={look}>{children$.getValue()}</div>
    return (
      <div
        ref={scrolls}
        tavrik-ui-scrollpane=""
        class={classes(
          'tavrik-ui-scrollpane-native',
          `tavrik-ui-scrollpane-native--${axis$.getValue() ?? 'both'}`,
          alwaysShowScrollbars$.getValue() && 'tavrik-ui-scrollpane-show-scrollbars',
          isPrimary$.getValue() && 'tavrik-ui-primary-scroller',
          look,
        )}
      >
        {children$.getValue()}
      </div>
    )
  }
})

/** At its very edge a touch would scroll the whole page instead. */
function nudgeOffEdges(pane: HTMLElement): void {
  if (pane.scrollTop === 0) pane.scrollTop = 1
  else if (pane.scrollTop === pane.scrollHeight - pane.offsetHeight) pane.scrollTop -= 1
}
