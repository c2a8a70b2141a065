/**
 * On desktops a person's picture is dragged onto a row, a field or a text to assign or mention that person there.
 * `userDnd` goes on what holds pictures, `userDndSource(id)` on each of them, `userDndTarget` on what takes them.
 */
import { type Scope, type Stop, tavrikIsOnMobile } from '#client/core'
import type { User } from '#contract/users'
import { followWithCopy } from './copy'
import { dragging, personSelector } from './dragging'

const source = 'drag-to-assign-user-id'
const target = 'tavrik-user-dnd-target'
const over = 'tavrik-user-dnd-over'

/** Somebody who can't be loaded is not assigned, and the picture simply goes. */
async function assign(scope: Scope, id: number, to: Element): Promise<void> {
  const [loaded] = await Promise.allSettled([scope.service('TavrikStore').user({ id }).load()])
  if (loaded.status === 'fulfilled')
    to.dispatchEvent(new CustomEvent('tavrik-assign-user', { detail: loaded.value, bubbles: true }))
}

export const userDnd =
  (scope: Scope) =>
  (area: HTMLElement): Stop | undefined =>
    tavrikIsOnMobile
      ? undefined
      : dragging(scope, {
          draggable: personSelector,
          start(drag) {
            const copy = followWithCopy(drag, { isBare: true })
            const userId = Number(drag.element.getAttribute(source))
            let under: Element | null | undefined
            const enter = (next: typeof under) => {
              under?.removeAttribute(over)
              under = next
              under?.setAttribute(over, '')
            }
            drag.scope.own(() => enter(undefined))
            return {
              onMove: ({ x, y }) => enter(document.elementFromPoint(x, y)?.closest(`[${target}]`)),
              onDrop: () => void (under && assign(scope, userId, under)),
              onCancel: () => enter(undefined),
              settle: () => under || copy.glideTo(drag.element, 240),
            }
          },
        })(area)

export const userDndTarget =
  (scope: Scope, onUser: (user: User) => void) =>
  (element: HTMLElement): Stop => {
    element.setAttribute(target, '')
    const stop = scope.listen<CustomEvent<User>>(element, 'tavrik-assign-user', event => {
      // It was dropped on the innermost.
      event.stopPropagation()
      onUser(event.detail)
    })
    return () => {
      stop()
      element.removeAttribute(target)
    }
  }
