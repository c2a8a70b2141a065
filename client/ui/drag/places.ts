/** Where a dragged item belongs among the others, worked out from boxes and lists alone. */
import type { Point } from '#client/core'

export type DragDirection = 'vertical' | 'horizontal' | 'grid'

export interface ItemBox extends Pick<DOMRect, 'top' | 'right' | 'bottom' | 'left'> {
  index: number
}

export const distanceTo = ({ x, y }: Point, { top, right, bottom, left }: Omit<ItemBox, 'index'>): number =>
  Math.hypot(Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom))

interface Layout {
  /** Of the items on show. The place kept for the dragged one is among them when `slot` says where it is. */
  boxes: readonly ItemBox[]
  slot?: number
  direction: DragDirection
  isRightToLeft?: boolean
}

/**
 * In a line it passes an item at that one's middle, so that items of any size never swap back and forth. In a grid it
 * takes the place of the nearest.
 */
export function indexAt(point: Point, { boxes, slot, direction, isRightToLeft }: Layout): number {
  const [nearest] = boxes.toSorted((a, b) => distanceTo(point, a) - distanceTo(point, b))
  if (!nearest) return 0
  const { index, top, right, bottom, left } = nearest
  if (slot !== undefined && (index === slot || direction === 'grid')) return index
  const isBehind =
    direction === 'vertical' ? point.y > (top + bottom) / 2 : point.x > (left + right) / 2 !== Boolean(isRightToLeft)
  return index + Number(isBehind) - Number(slot !== undefined && slot < index)
}

/** One line up or down in a grid. */
export function indexInNextLine(boxes: readonly ItemBox[], slot: number, by: number): number {
  const from = boxes.find(({ index }) => index === slot)
  if (!from) return slot
  const beyond = boxes.filter(({ top, bottom }) => (by > 0 ? top >= from.bottom : bottom <= from.top))
  const point = { x: (from.left + from.right) / 2, y: by > 0 ? from.bottom : from.top }
  return beyond.length ? indexAt(point, { boxes: beyond, slot, direction: 'grid' }) : slot
}
