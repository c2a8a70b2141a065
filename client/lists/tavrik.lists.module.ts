import { module } from '#client/core'
import type texts from '#localization/en/lists.json'
import { TavrikError } from '#shared/errors'

/** What was done can be taken back from every screen. With nothing left to take back the keys do nothing. */
export default module('tavrik.lists', { requires: ['tavrik.ui'] }).run(
  ['GlobalShortcutsService', 'TavrikStore', 'ErrorDialogService'],
  ({ GlobalShortcutsService, TavrikStore, ErrorDialogService }) => {
    // With nothing left to take back the keys do nothing.
    const tellRefusal = (error: unknown) => void (error instanceof TavrikError && ErrorDialogService.openErrorDialog({ error }))
    GlobalShortcutsService.handle('UNDO', () => void TavrikStore.undo().catch(tellRefusal))
    GlobalShortcutsService.handle('REDO', () => void TavrikStore.redo().catch(tellRefusal))
  },
)

declare module '#client/core' {
  interface Texts extends ListTexts {}
}
type ListTexts = typeof texts
