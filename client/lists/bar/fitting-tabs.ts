import { sumBy } from 'es-toolkit'
import { tavrikIsOnMobile } from '#client/core'

/**
 * In pixels; what fingers press is larger. A tab is measured by its name, so that none has to be in the page before
 * there is room for it.
 */
const tab = tavrikIsOnMobile
  ? { widest: 200, withoutName: 46, perLetter: 9, perWideLetter: 16, lock: 22 }
  : { widest: 200, withoutName: 40, perLetter: 7.5, perWideLetter: 13, lock: 22 }
/** The buttons for the others and for a new one. */
const buttons = tavrikIsOnMobile ? 172 : 124
const newViewButton = tavrikIsOnMobile ? 56 : 36
const minNameLetters = 3

/** Beside an open entry on an upright tablet the buttons would leave nothing of the one tab that is always there. */
export const isTooNarrowForButtons = (width: number): boolean =>
  width < buttons + tab.withoutName + tab.perLetter * minNameLetters

interface TabView {
  name: string
  /** False: its tab bears a lock. */
  isPublic?: boolean
}

/** Those of East Asia: as narrow as the others, "ボード" would be "ボ…". */
const wideLetters = /[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}ー]/gu
function widthOf({ name, isPublic }: TabView): number {
  const wide = name.match(wideLetters)?.length ?? 0
  const letters = tab.perLetter * (name.length - wide) + tab.perWideLetter * wide
  return Math.min(tab.widest, tab.withoutName + letters) + (isPublic === false ? tab.lock : 0)
}

function countFittingTabs(views: readonly TabView[], width: number): number {
  // With a tab for each there is no button for the others.
  if (sumBy(views, widthOf) <= width - newViewButton) return views.length
  let left = width - buttons
  const fitting = views.findIndex(view => {
    left -= widthOf(view)
    return left <= 0
  })
  return fitting < 0 ? views.length : fitting
}

/** The open view always has a whole tab, in the last place if there is no room up to its own. */
export function splitTabs<View extends TabView & { uuid: string }>(
  views: readonly View[],
  width: number,
  openUuid: string,
): { shown: readonly View[]; hidden: readonly View[] } {
  let shown = views.slice(0, countFittingTabs(views, width))
  const open = views.find(({ uuid }) => uuid === openUuid)
  if (open && !shown.includes(open)) {
    const others = views.filter(view => view !== open)
    shown = [...others.slice(0, countFittingTabs(others, width - widthOf(open))), open]
  }
  return { shown, hidden: views.filter(view => !shown.includes(view)) }
}
