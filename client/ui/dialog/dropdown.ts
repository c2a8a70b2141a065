/** Keeps a dropdown beside its toggle: when it opens, when the page changes its size, and when its content does. */
import { device, peek, type Stop } from '#client/core'
import type { DialogContainer } from './container'
import { placeDropdown } from './dropdown-placement'
import type { FilledOptions } from './open-dialog'

/** Tells the classes of the arrow, which the drawing of the box adds to its own. */
export const beside =
  (container: DialogContainer, showArrow: (classNames: string) => void) =>
  (box: HTMLElement): Stop | undefined => {
    const { options } = container.dialogConfig
    // On phones the style sheet makes it a sheet at the bottom.
    if (!options.toggleElement || device.isPhone) return undefined
    let present: DropdownFit | undefined
    const place = () => {
      if (peek(container.mode$) !== 'dropdown') return
      // A later page says itself how wide its texts may make it.
      const wanted = peek(container.pages.topDialog$)?.options.maxWidthInDropdownMode
      const maxWidthInDropdownMode = wanted ?? options.maxWidthInDropdownMode
      present = repositionDropdown({ ...options, maxWidthInDropdownMode }, box, present)
      showArrow(present.arrow)
    }
    const observer = new ResizeObserver(place)
    observer.observe(box)
    const stops = [
      container.scope.service('ApplicationEventBus').on('tavrik-resize', place),
      container.pages.topDialog$.onChange(place),
    ]
    place()
    return () => {
      observer.disconnect()
      for (const stop of stops) stop()
    }
  }

const pixels = (length: number | null | undefined) => (length === null || length === undefined ? '' : `${length}px`)

/** What stays from one size of the box to the next. */
interface DropdownFit {
  opensRight: boolean
  opensDown: boolean
  height: number
  /** The classes of the arrow. */
  arrow: string
}

/** Whoever searches in it makes its list shorter: it keeps its side, and the field in which they type its place. */
function repositionDropdown(options: FilledOptions, box: HTMLElement, before: DropdownFit | undefined): DropdownFit {
  const { style } = box
  const wishes: FilledOptions = before
    ? {
        ...options,
        preferredDropdownPositionX: before.opensRight ? 'right' : 'left',
        preferredDropdownPositionY: before.opensDown ? 'bottom' : 'top',
      }
    : options
  style.minHeight = ''
  // Measured as large as it would like to be, not as its last place made it.
  style.maxHeight = pixels(options.maxHeightInDropdownMode)
  style.maxWidth = pixels(options.maxWidthInDropdownMode)
  const size = { width: box.offsetWidth, height: box.offsetHeight }
  const { clientWidth: width, clientHeight: height } = document.documentElement
  const toggle = (options.toggleElement as Element).getBoundingClientRect()

  const { opensRight, opensDown, hasArrow, ...lengths } = placeDropdown(toggle, size, { width, height }, wishes)
  const isTyping = box.contains(document.activeElement) && document.activeElement?.matches('input, textarea')
  if (before && !opensDown && isTyping) lengths.minHeight = Math.min(before.height, lengths.maxHeight)
  for (const name of ['left', 'right', 'top', 'bottom', 'maxHeight', 'maxWidth', 'minHeight', 'minWidth'] as const)
    style[name] = pixels(lengths[name])
  const placed = { opensRight, opensDown, height: box.offsetHeight }
  if (!hasArrow) return { ...placed, arrow: '' }
  const arrow = `tavrik-ui-dialog--has-arrow tavrik-ui-dialog--arrow-${opensDown ? 'top' : 'bottom'} tavrik-ui-dialog--arrow-${opensRight ? 'left' : 'right'}`
  return { ...placed, arrow }
}
