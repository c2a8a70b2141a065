/** Which docked windows fit beside each other. Widths in pixels, each with its gap. */
const [openWidth, closedWidth] = [415, 190]
const keptFree = 65
const minWidthBesidePanelPx = 50

export const widthOf = (isOpen: boolean): number => (isOpen ? openWidth : closedWidth)

interface DockedWindow {
  uuid: string
  isOpen: boolean
}
interface Room {
  width: number
  offset: number
  /** Absent while the panel is not docked. */
  panel?: { isOpen: boolean } | undefined
}

/** The last ones first: an older window is shown where it still fits. Both parts keep the order of docking. */
export function layOutWindows<T extends DockedWindow>(
  windows: readonly T[],
  room: Room,
): { visible: T[]; hidden: T[] } {
  let rest = room.width - keptFree - room.offset - (room.panel ? widthOf(room.panel.isOpen) : 0)
  const fitting = new Set<string>()
  for (const { uuid, isOpen } of windows.toReversed()) {
    if (widthOf(isOpen) >= rest) continue
    fitting.add(uuid)
    rest -= widthOf(isOpen)
  }
  return {
    visible: windows.filter(({ uuid }) => fitting.has(uuid)),
    hidden: windows.filter(({ uuid }) => !fitting.has(uuid)),
  }
}

/** How far the row can be dragged from its edge. */
export const boundOffset = (offset: number, width: number, isPanelOpen: boolean): number =>
  Math.max(Math.min(offset, width - widthOf(isPanelOpen) - minWidthBesidePanelPx), 0)
