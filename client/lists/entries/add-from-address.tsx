/** The screen behind the address of quick add, such as that of a bookmark. Afterwards people are home, or at the new entry. */
import { carryOut, component } from '#client/core'

export const AddFromAddress = component('tavrikGlobalAddEntry', (_, scope) => {
  const [{ openDialog }, urls] = [scope.service('GlobalAddEntryService'), scope.service('TavrikUrlService')]
  const openAtHome = async () => {
    // The dialog lies over a screen that people can use.
    await urls.goToState({ name: 'index', options: { location: 'replace' } })
    await openDialog()
  }
  carryOut(openAtHome())
  return () => null
})
