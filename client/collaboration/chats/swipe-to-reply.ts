/** On phones and tablets: somebody else's message that is swiped to the right is answered. */
import type { Scope, Stop } from '#client/core'

/** In pixels. */
const [maxDriftPx, neededWay] = [20, 150]
const slideBackMs = 200

export const swipeToReply =
  (scope: Scope, onReply: (uuid: string) => void) =>
  (container: HTMLElement): Stop => {
    const life = scope.child('swipe to reply')
    let isUnderWay = false

    life.listen<TouchEvent>(
      container,
      'touchstart',
      event => {
        const target = event.target as Element
        const bubble = target.closest<HTMLElement>('.tavrik-chat-row--foreign .tavrik-chat-bubble')
        const [start] = event.touches
        if (isUnderWay || !bubble || !start || event.touches.length > 1 || target.closest('.tavrik-ui-slider')) return
        isUnderWay = true
        const swipe = life.child('swipe')
        const end = () => {
          if (swipe.isEnded) return
          swipe.end()
          isUnderWay = false
          bubble.style.transition = `transform ${slideBackMs}ms`
          bubble.style.transform = ''
        }
        swipe.listen<TouchEvent>(
          document.body,
          'touchmove',
          ({ touches: [now] }) => {
            if (!now) return
            const dx = now.clientX - start.clientX
            const dy = now.clientY - start.clientY
            if (Math.abs(dy) > maxDriftPx || dx < 0) {
              end()
              return
            }
            bubble.style.transition = 'none'
            bubble.style.transform = `translateX(${dx}px)`
            if (dx <= neededWay) return
            const uuid = bubble.closest('[activity-uuid]')?.getAttribute('activity-uuid')
            end()
            if (uuid) onReply(uuid)
          },
          { passive: true },
        )
        for (const name of ['touchend', 'touchcancel']) swipe.listen(document.body, name, end)
      },
      { passive: true },
    )
    return () => life.end()
  }
