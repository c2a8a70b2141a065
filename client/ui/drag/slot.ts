/** Marks the place that is kept for a held item wherever it is drawn, and lets its neighbours glide aside. */
import { isFocusFree } from '../dialog/focus'
import type { Drag } from './dragging'

interface SlotOptions {
  containers: readonly HTMLElement[]
  findSlot(): HTMLElement | undefined
  /** What in the item has the focus during a drag by keys, if not the item itself. */
  focused: string | undefined
}

export function showSlot(drag: Drag, { containers, findSlot, focused }: SlotOptions) {
  const scope = drag.scope.child('slot')
  const { userPrefersReducedMotion } = scope.service('TavrikGlobalEventService')
  const gliding = new Map<Element, Animation>()
  let before: Map<Element, DOMRect> | undefined
  let marked: HTMLElement | undefined

  function mark(): void {
    const slot = findSlot()
    if (slot !== marked) marked?.removeAttribute('data-drag-slot')
    marked = slot
    slot?.setAttribute('data-drag-slot', drag.by === 'keys' ? 'lifted' : 'empty')
    if (drag.by !== 'keys' || !slot || slot.contains(document.activeElement)) return
    // In another container the item was drawn anew.
    const target = (focused && slot.querySelector<HTMLElement>(focused)) || slot
    if (isFocusFree()) target.focus({ preventScroll: true })
  }

  function afterMove(): void {
    mark()
    if (!before) return
    for (const animation of gliding.values()) animation.cancel()
    gliding.clear()
    const ways = [...before]
      .filter(([child]) => child.isConnected)
      .map(([child, from]) => ({ child, from, to: child.getBoundingClientRect() }))
    before = undefined
    if (drag.by === 'keys') marked?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    if (userPrefersReducedMotion()) return
    for (const { child, from, to } of ways) {
      if (child === marked || (from.x === to.x && from.y === to.y)) continue
      gliding.set(
        child,
        child.animate(
          { translate: [`${from.x - to.x}px ${from.y - to.y}px`, '0 0'] },
          { duration: 180, easing: 'ease-out' },
        ),
      )
    }
  }

  const observer = new MutationObserver(afterMove)
  for (const container of containers) observer.observe(container, { childList: true })
  // Long lists draw other items into the same rows.
  drag.onFrame(mark)
  mark()
  scope.own(() => {
    observer.disconnect()
    marked?.removeAttribute('data-drag-slot')
  })

  return {
    beforeMove(): void {
      before ??= new Map(
        containers.flatMap(({ children }) => [...children]).map(child => [child, child.getBoundingClientRect()]),
      )
    },
    /** Where a child belongs, also while it is still on its way there. */
    boxOf(child: Element): Pick<DOMRect, 'top' | 'right' | 'bottom' | 'left'> {
      const { top, right, bottom, left } = child.getBoundingClientRect()
      const way = gliding.get(child)?.playState === 'running' ? getComputedStyle(child).translate : ''
      const [x = 0, y = 0] = way.split(' ').map(part => Number.parseFloat(part) || 0)
      return { top: top - y, right: right - x, bottom: bottom - y, left: left - x }
    },
    end: () => scope.end(),
  }
}
