import { findService, module } from '#client/core'
import type texts from '#localization/en/lists.json'
import { offerAfterTouches, revert } from './revert'

/** What was done can be taken back from every screen. */
export default module('tavrik.lists', { requires: ['tavrik.ui'] }).run(
  ['ApplicationEventBus', 'GlobalShortcutsService', 'Injector', 'TavrikStore', 'ToastService'],
  needed => {
    offerAfterTouches(needed)
    for (const way of ['UNDO', 'REDO'] as const)
      needed.GlobalShortcutsService.handle(way, async () => {
        // The toast's words come with the areas, and the keys may be pressed before.
        await findService(needed.Injector, 'Areas')
          ?.addAfterHome()
          ?.catch(() => {})
        await revert(way, needed)
      })
  },
)

declare module '#client/core' {
  interface Texts extends ListTexts {}
}
type ListTexts = typeof texts
