import { module } from '#client/core'
import type texts from '#localization/en/lists.json'
import { revert } from './revert'

/** What was done can be taken back from every screen. */
export default module('tavrik.lists', { requires: ['tavrik.ui'] }).run(
  ['GlobalShortcutsService', 'TavrikStore', 'ToastService'],
  needed => {
    for (const way of ['UNDO', 'REDO'] as const)
      needed.GlobalShortcutsService.handle(way, () => void revert(way, needed))
  },
)

declare module '#client/core' {
  interface Texts extends ListTexts {}
}
type ListTexts = typeof texts
