import type { Stop } from '#client/core'

/** The name of a tab that is cut below this says nothing. */
const minNamePx = 70
/** Words come back only with room to spare. Other tabs wait then, and "10 more" beside them is wider than "9 more". */
const spareForWordsPx = 24
const isCut = ({ scrollWidth, clientWidth }: Element): boolean => scrollWidth > clientWidth + 1
/** The most that the buttons beside a frame's tabs have taken. */
const widestButtons = new WeakMap<Element, number>()
/**
 * The name of the open tab, with all the room that the other tabs can leave it: they wait in a menu where there is none.
 * How many of them are shown just now says nothing, since that depends on the words beside them.
 */
const hasCutTab = (line: Element, sparePx: number): boolean =>
  [...line.querySelectorAll<HTMLElement>('[role=tab][aria-selected=true] .ui-truncate')].some(name => {
    const tab = name.closest<HTMLElement>('[role=tab]')
    const tabs = tab?.parentElement
    const frame = tabs?.parentElement
    if (!tab || !frame) return false
    const buttons = [...frame.children].filter(child => child !== tabs) as HTMLElement[]
    const buttonsPx = buttons.reduce((sum, { offsetWidth }) => sum + offsetWidth, 0)
    const widestPx = Math.max(buttonsPx, widestButtons.get(frame) ?? 0)
    widestButtons.set(frame, widestPx)
    // Without words no tab may have to wait. Their menu comes back with the words, which then have to go again.
    const taken = tab.offsetWidth - name.clientWidth + (sparePx ? widestPx : buttonsPx)
    return Math.min(name.scrollWidth, minNamePx) + sparePx > frame.clientWidth - taken
  })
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
    const sparePx = line.hasAttribute('data-is-full') ? spareForWordsPx : 0
    line.removeAttribute('data-is-full')
    line.toggleAttribute('data-is-full', isCut(line) || hasCutTab(line, sparePx) || hasCutTitle(line))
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
