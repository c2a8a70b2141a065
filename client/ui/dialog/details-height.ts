/** A dialog glides to the height of its next page. */
import { device, type Stop } from '#client/core'
import type { DialogContainer } from './container'

export const followPageHeight =
  ({ pages, mode$, scope }: DialogContainer) =>
  (details: HTMLElement): Stop => {
    const events = scope.service('TavrikGlobalEventService')
    const isFixed = () =>
      pages.masterDialog$.getValue() ||
      mode$.getValue() === 'inline' ||
      (mode$.getValue() === 'modal' && device.isPhone)

    const glide = async (from: number) => {
      await new Promise(requestAnimationFrame)
      const to = details.offsetHeight
      if (to === from) return
      details.style.height = `${from}px`
      details.getBoundingClientRect() // or the browser never sees where it begins
      details.style.height = `${to}px`
      await events.awaitTransitionEnd({
        element: details,
        eventFilter: event => event.target === details,
        maxTransitionTime: 500,
      })
      details.style.height = ''
    }
    return pages.detailsDialogs$.onChange(({ length }) => {
      if (length && !isFixed()) void glide(details.offsetHeight)
    })
  }
