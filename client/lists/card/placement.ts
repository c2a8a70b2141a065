/** Where a lifted card and the actions beside it stand. All in pixels of the window. */
export interface LiftedCardBox {
  left: number
  top: number
  width: number
  height: number
}
type Size = Pick<LiftedCardBox, 'width' | 'height'>

const edge = 15
const gap = 5
const minCardWidth = 200

/** Where it stood, as far as that is in the window. */
export const placeCard = ({ left, top, width, height }: LiftedCardBox, window: Size): LiftedCardBox => ({
  left: Math.max(left, edge),
  top: Math.max(top, edge),
  width: Math.max(minCardWidth, Math.min(width, window.width - 2 * edge)),
  height: Math.min(height, window.height - 2 * edge),
})

/** Beside the card where there is room, else above or below it, along the same edge. */
export function placeActions(card: LiftedCardBox, actions: Size, window: Size): Pick<LiftedCardBox, 'left' | 'top'> {
  const right = card.left + card.width
  if (right + actions.width + gap < window.width) {
    const fitsBelowTop = card.top + actions.height + gap < window.height
    return {
      left: right + gap,
      top: fitsBelowTop ? card.top : Math.max(gap, card.top - (actions.height - card.height)),
    }
  }
  const above = card.top - actions.height - gap
  return { left: Math.max(gap, right - actions.width), top: above > 0 ? above : card.top + card.height + gap }
}
