import { type Observable, peek, type Scope } from '#client/core'
import type { List } from '#contract/lists'

const key = 'tavrik-global-add-entry-dialog--recently-selected-list-ids'
const maxRemembered = 5

/** The lists to which somebody added entries last, on this device. */
export function rememberLists(scope: Scope, lists$: Observable<readonly List[]>) {
  const ids$ = scope.PersistedObservableValue<readonly number[]>({ key, value: [] })
  return {
    /** Without those that are gone. */
    getLists: (): readonly List[] =>
      ids$.getValue().flatMap(id => lists$.getValue().find(list => list.id === id) ?? []),
    remember: ({ id }: List): void => ids$.setValue([...new Set([id, ...peek(ids$)])].slice(0, maxRemembered)),
  }
}
