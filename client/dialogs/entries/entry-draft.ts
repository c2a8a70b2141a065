import type { Scope } from '#client/core'

/**
 * What is typed for a new entry stays in this window until the entry is there, or the user discards it: Escape, a click
 * beside the dialog and a reload lose nothing.
 */
export function openEntryDraft(scope: Scope) {
  const storage = scope.service('DraftStorageService').open()
  const title$ = scope.PersistedObservableValue({ key: 'tavrik-new-entry-title', value: '', storage })
  const description$ = scope.PersistedObservableValue({ key: 'tavrik-new-entry-description', value: '', storage })
  function discard(): void {
    title$.setValue('')
    description$.setValue('')
  }
  return { title$, description$, discard }
}
