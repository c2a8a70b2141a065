import { ObservableValue, type Scope } from '#client/core'
import type { ListElement } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'

/** The fields of a list; undefined until they are there. A drawing that asks follows them. */
export type FieldsOf = (listId: number | undefined) => readonly ListElement[] | undefined

/** Loads the fields of each list when they are first asked for. */
export function followFields(scope: Scope): FieldsOf {
  const store = scope.service('TavrikStore')
  const byList = new Map<number, ObservableValue<readonly ListElement[] | undefined>>()
  async function load(listId: number, fields$: ObservableValue<readonly ListElement[] | undefined>): Promise<void> {
    try {
      fields$.setValue(await store.elements({ listId }).load())
      scope.own(store.elements({ listId }).subscribe(({ elements }) => fields$.setValue(elements)))
    } catch (error) {
      // Rules can work on lists that their reader has no part in.
      if (TavrikError.from(error).key !== 'NOT_FOUND') console.error(`The fields of list ${listId} did not load`, error)
    }
  }
  return listId => {
    if (listId === undefined) return undefined
    const known = byList.get(listId)
    if (known) return known.getValue()
    const fields$ = ObservableValue<readonly ListElement[] | undefined>(undefined)
    byList.set(listId, fields$)
    void load(listId, fields$)
    return fields$.getValue()
  }
}
