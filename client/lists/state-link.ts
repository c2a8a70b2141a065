import type { UIRouter } from '@uirouter/core'
import type { TargetedMouseEvent } from 'preact'
import type { TavrikGlobalEventService } from '#client/core'
import type { StateName } from '#contract/define'

/** `<a {...stateLink(router, events, 'list', { listShortId })}>`: changes the screen without loading the page anew, unless people want it in another tab. */
export const stateLink = (router: UIRouter, events: TavrikGlobalEventService, state: StateName, params?: object) => ({
  href: router.stateService.href(state, params) ?? undefined,
  onClick(event: TargetedMouseEvent<HTMLAnchorElement>) {
    if (events.didUserIntentToOpenContentInANewTab(event)) return
    event.preventDefault()
    router.stateService.go(state, params)
  },
})
