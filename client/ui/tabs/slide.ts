/** The mark of the chosen tab is drawn by that tab itself; on its way it only seems to come from the one before. */

const time = 300

interface Mark {
  left: number
  width: number
}

/** Where the mark stands just now: it may still be under way to the tab that was chosen last. */
export function markOf(tab: HTMLElement): Mark {
  const { left } = tab.getBoundingClientRect()
  const mark = getComputedStyle(tab, '::before')
  return { left: left + new DOMMatrix(mark.transform).m41, width: Number.parseFloat(mark.width) }
}

export function slideFrom(start: Mark, tab: HTMLElement): void {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
  const { left, width } = tab.getBoundingClientRect()
  const first = { transform: `translateX(${start.left - left}px)`, width: `${start.width}px` }
  tab.animate([first, { transform: 'none', width: `${width}px` }], {
    duration: time,
    easing: 'ease',
    pseudoElement: '::before',
  })
}
