import { type Observable, ObservableValue, type Scope } from '#client/core'
import { followFieldsOfLists } from '#client/personal-views'
import { type Gaps, openUnderNotice } from '#client/ui'
import type { FilterTree } from '#contract/entries'
import type { List } from '#contract/lists'
import { getAllFilterTerms } from '#shared/filters/filter-tree'

/** Narrows the entries of all lists by the fields that these have in common. Only then their fields are asked for. */
export function makeEntryFilter(scope: Scope, lists$: Observable<readonly List[]>) {
  const virtual = scope.service('VirtualElementsService')
  const virtualFilterTree$ = ObservableValue<FilterTree | null>(null)
  const countTerms = () => getAllFilterTerms(virtualFilterTree$.getValue()).length
  const narrowed$ = scope.DistinctObservableValue(() => (countTerms() ? lists$.getValue().map(({ id }) => id) : []))
  const fields$ = followFieldsOfLists(scope, narrowed$)
  return {
    virtualFilterTree$,
    countTerms,
    /** Lists that can't be filtered, and are not searched. */
    gaps$: fields$ as Observable<Gaps | null>,
    getVirtualElements: virtual.getVirtualElements,
    /** Nothing while the fields of the list are not known: its entries would come unfiltered. */
    filterFor(list: List): FilterTree | null | undefined {
      if (!countTerms()) return null
      const listElements = openUnderNotice(fields$.getValue())?.[list.id]
      const virtualElements = virtual.getVirtualElements()
      if (!listElements || !virtualElements) return undefined
      const virtualFilterTree = virtualFilterTree$.getValue()
      return virtual.concretizeVirtualFilterTree({ list, listElements, virtualElements, virtualFilterTree })
    },
  }
}
