/** Where a dropdown stands beside its toggle: on the preferred side, or on the other one if only that has room. */

export interface DropdownBox {
  left: number
  top: number
  width: number
  height: number
}

export interface DropdownWishes {
  maxHeightInDropdownMode: number | null
  maxWidthInDropdownMode: number | null
  preferredDropdownPositionX?: 'left' | 'right'
  preferredDropdownPositionY?: 'top' | 'bottom'
  forcePreferredPosition?: boolean
  coverUpToggleElement: boolean
  showDropdownArrow: boolean
}

export interface DropdownPlacement {
  /** It opens from the toggle's left edge to the right, and downwards. */
  opensRight: boolean
  opensDown: boolean
  hasArrow: boolean
  /** Distances from the edges of the page; only one of each pair is there. */
  left?: number
  right?: number
  top?: number
  bottom?: number
  maxHeight: number
  maxWidth: number
  minHeight?: number
  minWidth?: number
}

/** The least distance from the sides of the page. */
const margin = 5

/** All in pixels. `size` is that of the dropdown as it would like to be; `page` begins at 0, 0. */
export function placeDropdown(
  toggle: DropdownBox,
  size: Pick<DropdownBox, 'width' | 'height'>,
  page: Pick<DropdownBox, 'width' | 'height'>,
  wishes: DropdownWishes,
): DropdownPlacement {
  const {
    coverUpToggleElement: coversToggle,
    forcePreferredPosition,
    preferredDropdownPositionX,
    preferredDropdownPositionY,
  } = wishes
  const wantsArrow = wishes.showDropdownArrow && !coversToggle
  const gap = coversToggle ? 0 : wantsArrow ? 15 : margin
  const toggleEnd = toggle.left + toggle.width
  // The heading of a column may reach out of the page, and would take its menu along.
  const toggleRight = toggleEnd > page.width ? page.width - margin : toggleEnd
  const toggleBottom = toggle.top + toggle.height

  const prefersRight = preferredDropdownPositionX
    ? preferredDropdownPositionX === 'right'
    : toggle.left < page.width / 2
  const prefersDown = preferredDropdownPositionY
    ? preferredDropdownPositionY === 'bottom'
    : toggle.top < page.height / 2
  const opensRight = choose(prefersRight, page.width - toggle.left, toggle.left, size.width, forcePreferredPosition)
  const opensDown = choose(prefersDown, page.height - toggleBottom, toggle.top, size.height, forcePreferredPosition)

  const roomDown = page.height - (toggleBottom + gap) - gap
  const roomUp = toggle.top - gap
  const roomRight = page.width - toggle.left - margin
  const roomLeft = toggleRight - margin
  const room = opensDown ? roomDown : roomUp
  // Made to be seen whole: it rather covers its toggle than hides its last buttons.
  const isOverToggle = wishes.maxHeightInDropdownMode === null && size.height > room
  return {
    opensRight,
    opensDown,
    hasArrow: wantsArrow && !isOverToggle,
    ...(opensRight ? { left: Math.max(margin, toggle.left) } : { right: page.width - Math.max(toggleRight, margin) }),
    ...(isOverToggle
      ? { [opensDown ? 'bottom' : 'top']: margin }
      : opensDown
        ? { top: (coversToggle ? toggle.top : toggleBottom) + gap }
        : { bottom: page.height - (coversToggle ? toggleBottom : toggle.top) + gap }),
    maxHeight: isOverToggle
      ? page.height - 2 * margin
      : Math.min(room, wishes.maxHeightInDropdownMode ?? Number.POSITIVE_INFINITY),
    maxWidth: Math.min(opensRight ? roomRight : roomLeft, wishes.maxWidthInDropdownMode ?? Number.POSITIVE_INFINITY),
    ...(coversToggle && { minHeight: toggle.height, minWidth: toggle.width }),
  }
}

/** Whether it opens towards the end of the page (right or down). Only that side can be forced. */
function choose(
  prefersEnd: boolean,
  roomAtEnd: number,
  roomAtStart: number,
  needed: number,
  isForced = false,
): boolean {
  if (prefersEnd) return isForced || roomAtEnd > needed || roomAtStart <= roomAtEnd
  return roomAtStart <= needed && roomAtEnd > roomAtStart
}
