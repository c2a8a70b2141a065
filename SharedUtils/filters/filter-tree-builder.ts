/** Writes the terms of filter trees for the fields of one list. */
import type { ListElement } from '#contract/lists'
import {
  allElementsFilterId,
  dateTimeFilterModi,
  type FilterOperator,
  type FilterTermModus,
  filterTermModi,
} from '../constants/data-model/filters'
import {
  type Elementcategory,
  elementcategoriesById,
  type FieldTypeId,
  type FilterKey,
} from '../elements/element-categories'
import type { FilterTerm, FilterTree } from './filter-tree'

/** Where a term on a field of this type holds what it compares with. */
export function getFilterKeyForTerm(
  { modus }: Pick<FilterTerm, 'modus'>,
  { filterKeys }: Pick<Elementcategory, 'filterKeys'>,
): FilterKey {
  if (modus === filterTermModi.LESS_OR_EQUAL && filterKeys.includes('numberTo')) return 'numberTo'
  return filterKeys[0] as FilterKey
}

interface Term {
  elementId: number
  modus?: FilterTermModus
  negated?: boolean
  value?: unknown
}
type DateTerm = { elementId: number } & Pick<FilterTerm, 'dateType' | 'dateFrom' | 'dateTo'>
type SubentryTerm = { elementId: number } & Pick<
  FilterTerm,
  'lower' | 'upper' | 'connected' | 'ancestorUuid' | 'includeAncestor' | 'negated'
>

export function makeFilterTreeBuilder({ listElements }: { listElements: readonly ListElement[] }) {
  return {
    term({ elementId, modus = filterTermModi.CONTAINS, negated = false, value }: Term): FilterTerm {
      const element = listElements.find(({ id }) => id === elementId)
      if (!element) throw new Error(`The list has no field ${elementId} to filter by`)
      return {
        elementId,
        modus,
        negated,
        [getFilterKeyForTerm({ modus }, elementcategoriesById[element.elementcategory as FieldTypeId])]: value,
      }
    },
    allElementsTerm: ({
      modus = filterTermModi.CONTAINS,
      negated = false,
      text,
    }: Omit<Term, 'elementId' | 'value'> & { text: string }): FilterTerm => ({
      elementId: allElementsFilterId,
      modus,
      negated,
      text,
    }),
    dateTerm: ({ elementId, dateType = dateTimeFilterModi.EVERYTIME, dateFrom, dateTo }: DateTerm): FilterTerm => ({
      elementId,
      modus: null,
      negated: false,
      dateType,
      dateFrom,
      dateTo,
    }),
    subentryTerm: ({
      connected = null,
      ancestorUuid = null,
      includeAncestor = null,
      negated = false,
      ...term
    }: SubentryTerm): FilterTerm => ({
      ...term,
      modus: filterTermModi.EQUALS,
      connected,
      ancestorUuid,
      includeAncestor,
      negated,
    }),
    /** The base tree becomes the nested node: entries meet it as one more term. */
    filterTree: ({
      terms,
      operator = 'AND',
      baseTree = {},
    }: {
      terms: readonly FilterTerm[]
      operator?: FilterOperator
      baseTree?: FilterTree
    }): FilterTree => ({
      [operator]: { TERMS: terms, ...baseTree },
    }),
  }
}
