import type { Observable, Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'

/** In milliseconds: by then the details stand beside the view, and its rows are measured. */
const settlingTime = 2000

/**
 * For views: brings the entry into sight that is opened beside them. `reveal` says whether it could: one that the address
 * names is open before its row is there. It is asked again when a source changes, until the page has settled or somebody
 * does something.
 */
export function revealOpenEntry(
  scope: Scope,
  sources: readonly Observable<unknown>[],
  reveal: (entry: ListEntry) => boolean,
): void {
  const { openEntry$ } = scope.service('CollectionService')
  let awaited: ListEntry | null = null
  let isFound = false
  const show = () => {
    if (!awaited || !reveal(awaited) || isFound) return
    isFound = true
    const shown = awaited
    scope.after(settlingTime, () => {
      if (awaited === shown) awaited = null
    })
  }
  for (const source$ of sources) scope.own(source$.onChange(show))
  for (const action of ['pointerdown', 'wheel', 'keydown'])
    scope.listen(document, action, () => {
      awaited = null
    })
  scope.own(
    openEntry$.stream(entry => {
      awaited = entry
      isFound = false
      show()
    }),
  )
}
