/** In pixels. A tab is measured by its name, so that none has to be in the page before there is room for it. */
const tab = { widest: 200, withoutName: 38, perLetter: 9 }
/** The buttons for the others and for a new one. */
const buttons = 120

export function countFittingTabs(views: readonly { name: string }[], width: number): number {
  let left = width - buttons
  const fitting = views.findIndex(({ name }) => {
    left -= Math.min(tab.widest, tab.withoutName + tab.perLetter * name.length)
    return left <= 0
  })
  return fitting < 0 ? views.length : fitting
}
