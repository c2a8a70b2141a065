import type { Stop } from '#client/core'

/** The name of a tab that is cut below this says nothing. */
const minNamePx = 70
const isCut = ({ scrollWidth, clientWidth }: Element): boolean => scrollWidth > clientWidth + 1
const hasCutTab = (line: Element): boolean =>
  [...line.querySelectorAll('[role=tab] .ui-truncate')].some(name => isCut(name) && name.clientWidth < minNamePx)
/** A screen's title that is cut below this. Longer ones are cut in any bar, and still say what is open. */
const minTitlePx = 200
const hasCutTitle = (line: Element): boolean =>
  [...line.querySelectorAll('h1')].some(title => isCut(title) && title.clientWidth < minTitlePx) ||
  // Of a dialog; it may take two lines.
  [...line.querySelectorAll('h2')].some(title => isCut(title) || title.scrollHeight > title.clientHeight + 1)

/**
 * For a line of tools or tabs: it carries `data-is-full` while it has no room for all their words. Those in a `ui-word`
 * are then left to people who hear them, and the icon beside stands alone. Words are longer in some languages than in
 * others, so no width of the window could say when.
 */
export function marksWhenFull(line: HTMLElement): Stop {
  let frame = 0
  function measure(): void {
    frame = 0
    line.removeAttribute('data-is-full')
    line.toggleAttribute('data-is-full', isCut(line) || hasCutTab(line) || hasCutTitle(line))
  }
  // Before the next painting, so nobody sees what has no room.
  const later = () => {
    frame ||= requestAnimationFrame(measure)
  }
  const sizes = new ResizeObserver(later)
  const words = new MutationObserver(later)
  sizes.observe(line)
  // A line that has become short doesn't grow by itself.
  if (line.parentElement) sizes.observe(line.parentElement)
  words.observe(line, { childList: true, characterData: true, subtree: true })
  later()
  return () => {
    sizes.disconnect()
    words.disconnect()
    cancelAnimationFrame(frame)
  }
}
