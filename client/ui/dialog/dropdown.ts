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
    const place = () => {
      if (peek(container.mode$) === 'dropdown') showArrow(repositionDropdown(options, box))
    }
    const observer = new ResizeObserver(place)
    observer.observe(box)
    const stop = container.scope.service('ApplicationEventBus').on('tavrik-resize', place)
    place()
    return () => {
      observer.disconnect()
      stop()
    }
  }

const pixels = (length: number | null | undefined) => (length === null || length === undefined ? '' : `${length}px`)

function repositionDropdown(options: FilledOptions, box: HTMLElement): string {
  const { style } = box
  // Measured as large as it would like to be, not as its last place made it.
  style.maxHeight = pixels(options.maxHeightInDropdownMode)
  style.maxWidth = pixels(options.maxWidthInDropdownMode)
  const size = { width: box.offsetWidth, height: box.offsetHeight }
  const { clientWidth: width, clientHeight: height } = document.documentElement
  const toggle = (options.toggleElement as Element).getBoundingClientRect()

  const { opensRight, opensDown, hasArrow, ...lengths } = placeDropdown(toggle, size, { width, height }, options)
  for (const name of ['left', 'right', 'top', 'bottom', 'maxHeight', 'maxWidth', 'minHeight', 'minWidth'] as const)
    style[name] = pixels(lengths[name])
  if (!hasArrow) return ''
  return `tavrik-ui-dialog--has-arrow tavrik-ui-dialog--arrow-${opensDown ? 'top' : 'bottom'} tavrik-ui-dialog--arrow-${opensRight ? 'left' : 'right'}`
}
