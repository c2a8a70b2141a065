/** `ListFilterService`: what the filter of the open list marks in its entries, and helpers for those who edit filters. */
import { type Needs, type Observable, Scope } from '#client/core'
import {
  anyElement,
  getActiveTermStringsForTermTreeNode,
  getFilterableProperties,
  getModiForElementcategory,
  getTermStringsForTerm,
} from '#client/filters'

export type ListFilterService = ReturnType<typeof makeListFilterService>

declare module '#client/core' {
  interface Services {
    ListFilterService: ListFilterService
  }
}

export function makeListFilterService({ CollectionService }: Needs<'CollectionService'>) {
  const scope = new Scope('ListFilterService')
  /** By the id of the field: the texts to mark in its values. */
  const highlightedFilterStrings$: Observable<Readonly<Record<number, readonly string[]>>> =
    scope.DistinctObservableValue(() => {
      const filter = CollectionService.getFilter()
      if (!filter?.getTotal()) return {}
      const everywhere = filter.getActiveTermStrings(anyElement)
      const fields = CollectionService.getElements() ?? []
      return Object.fromEntries(fields.map(field => [field.id, [...filter.getActiveTermStrings(field), ...everywhere]]))
    })
  return {
    filterAllElements: anyElement,
    highlightedFilterStrings$,
    /** What to mark in the values of this field. A drawing that asks follows it. */
    findSearchedTexts: ({ id }: { id?: number }): readonly string[] =>
      highlightedFilterStrings$.getValue()[id ?? Number.NaN] ?? [],
    getModiForElementcategory,
    getFilterableProperties,
    getTermStringsForTerm,
    getActiveTermStringsForTermTreeNode,
  }
}
