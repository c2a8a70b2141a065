/** One drag of an item among the containers of its set. */
import { type Point, peek, text } from '#client/core'
import { followWithCopy } from './copy'
import { type Drag, type DragHandlers, handleSelector } from './dragging'
import type { ArrowStep } from './keys'
import { distanceTo, indexAt, indexInNextLine } from './places'
import { scrollAtEdges } from './scroll-at-edges'
import { type Container, childrenOf, type SetState } from './set'
import { showSlot } from './slot'

/** In milliseconds: so long after a saved drop its change may take to come back from the store. */
const wayBack = 300

export function sort<T, Of>(
  set: SetState<T, Of>,
  source: Container<T, Of>,
  sourceIndex: number,
  drag: Drag,
): DragHandlers {
  const { containers, preview$, keyOf, direction = 'vertical' } = set
  const item = peek(source.shown$)[sourceIndex] as T
  const ofOf = ({ of$ }: Container<T, Of>) => of$?.getValue() as Of
  const isItem = (other: T) => keyOf(other) === keyOf(item)
  const othersIn = ({ items$ }: Container<T, Of>) => peek(items$).filter(other => !isItem(other))
  const isCopy = set.copy?.(item, ofOf(source)) ?? false
  const accepts = (container: Container<T, Of>) =>
    container === source || set.accepts?.(item, ofOf(container), ofOf(source)) !== false
  const isRightToLeft = getComputedStyle(source.element).direction === 'rtl'
  const held = drag.element.getBoundingClientRect()
  let at = { container: source, index: sourceIndex }
  let isOutside = false

  const copy = drag.by === 'keys' ? undefined : followWithCopy(drag, { axis: set.axis })
  const findSlot = () =>
    childrenOf(at.container).find(({ index }) => isItem(peek(at.container.shown$)[index] as T))?.child
  const focused =
    drag.element === document.activeElement ? undefined : set.isWhole ? 'a, button, [tabindex]' : handleSelector
  const slot = showSlot(drag, { containers: [...containers].map(({ element }) => element), findSlot, focused })
  const boxesOf = (container: Container<T, Of>) =>
    childrenOf(container).map(({ child, index }) => ({ ...slot.boxOf(child), index }))
  if (set.dragAndDropScrolling !== false)
    scrollAtEdges(drag, { within: () => at.container.element, direction: set.axis })

  const show = () => preview$.setValue({ item, isCopy, items$: at.container.items$, index: at.index })
  show()
  drag.scope.own(() => preview$.setValue(undefined))

  function goTo(container: Container<T, Of>, wanted: number): void {
    const count = othersIn(container).length
    const index = isCopy && container === source ? sourceIndex : Math.min(Math.max(wanted, 0), count)
    if (container === at.container && index === at.index) return
    slot.beforeMove()
    at = { container, index }
    show()
    const name = container.label$?.getValue()
    const place = { place: index + 1, count: count + 1 }
    drag.tell(name ? text('UI.DRAG.PLACE_IN', { ...place, name }) : text('UI.DRAG.PLACE', place))
  }
  const goBack = () => goTo(source, sourceIndex)

  /** In a line the edge of the copy pushes the others aside, wherever it is held: they give way when half covered. */
  function leadingEdge(point: Point): Point {
    const place = findSlot()
    if (!place || direction === 'grid') return point
    const { left, top } = slot.boxOf(place)
    const x = held.left + point.x - drag.start.x
    const y = held.top + point.y - drag.start.y
    return direction === 'vertical'
      ? { x: point.x, y: y > top ? y + held.height : y }
      : { x: x > left ? x + held.width : x, y: point.y }
  }

  function onMove(point: Point): void {
    const all = [...containers].filter(accepts)
    const under = document.elementsFromPoint(point.x, point.y).map(hit => all.find(({ element }) => element === hit))
    const found = under.find(Boolean)
    isOutside = !found
    const isSpilt = isOutside && (set.revertOnSpill || set.onRemove || isCopy)
    const container = found ?? at.container
    if (isSpilt) goBack()
    else
      goTo(
        container,
        indexAt(container === at.container ? leadingEdge(point) : point, {
          boxes: boxesOf(container),
          slot: container === at.container ? at.index : undefined,
          direction,
          isRightToLeft,
        }),
      )
  }

  /** The nearest container that lies wholly in that direction. */
  function beside({ x, y }: ArrowStep): Container<T, Of> | undefined {
    const own = at.container.element.getBoundingClientRect()
    const liesThere = ({ left, right, top, bottom }: DOMRect) =>
      x
        ? x > 0
          ? left >= own.right - 1
          : right <= own.left + 1
        : y > 0
          ? top >= own.bottom - 1
          : bottom <= own.top + 1
    return [...containers]
      .map(container => ({ container, box: container.element.getBoundingClientRect() }))
      .filter(({ container, box }) => container !== at.container && accepts(container) && liesThere(box))
      .sort((a, b) => distanceTo(own, a.box) - distanceTo(own, b.box))[0]?.container
  }

  function onStep(step: ArrowStep): undefined {
    const along = direction === 'vertical' ? step.y : step.forwards
    const index =
      direction === 'grid' && step.y ? indexInNextLine(boxesOf(at.container), at.index, step.y) : at.index + along
    const canStay =
      index !== at.index && index >= 0 && index <= othersIn(at.container).length && !(isCopy && at.container === source)
    const next = canStay ? at.container : beside(step)
    if (next) goTo(next, canStay ? index : along > 0 ? 0 : along < 0 ? Number.POSITIVE_INFINITY : at.index)
  }

  function save(): unknown {
    const { container, index: targetIndex } = at
    const from = ofOf(source)
    const rest = isCopy ? peek(source.items$) : othersIn(source)
    if (isOutside && set.onRemove && !isCopy) return set.onRemove({ item, source: rest, sourceIndex, from })
    if (container === source && targetIndex === sourceIndex) return undefined
    const dropped = isCopy ? structuredClone(item) : item
    const target = (isCopy ? peek(container.items$) : othersIn(container)).toSpliced(targetIndex, 0, dropped)
    const before = target[targetIndex - 1]
    return set.onDrop({
      item: dropped,
      source: container === source ? target : rest,
      sourceIndex,
      target,
      targetIndex,
      before,
      from,
      to: ofOf(container),
    })
  }

  let landing: Promise<void> | undefined
  return {
    onMove,
    onStep,
    onCancel: goBack,
    async onDrop() {
      // Somebody else may have taken away the item, or the container that it was shown in.
      if (!peek(source.items$).some(isItem) || !containers.has(at.container)) return goBack()
      const { items$ } = at.container
      const before = peek(items$)
      const saved = save()
      landing = new Promise(requestAnimationFrame).then(() => copy?.glideTo(findSlot())).then(() => land())
      if (!(saved instanceof Promise)) return preview$.setValue(undefined)
      await saved
      if (peek(items$) === before) await new Promise(resolve => setTimeout(resolve, wayBack))
    },
    settle: () => landing ?? copy?.glideTo(findSlot(), 240),
  }

  /** Saving may take its time: the item is itself again before. */
  function land(): void {
    if (copy) copy.element.hidden = true
    slot.end()
  }
}
