/** The filter of a list while people edit it. What a filter tree means to an entry is decided in `#shared/filters`. */
import type texts from '#localization/en/filters.json'

export { DefaultListFilter } from './default-list-filter'
export {
  type FilterJSON,
  getActiveTermStringsForTermTreeNode,
  ListFilter,
  type ListFilterOperator,
  ListFilterOperators,
  ListFilterTermTreeNode,
} from './list-filter'
export {
  anyElement,
  type FilterElement,
  getFilterableProperties,
  getTermStringsForTerm,
  ListFilterTerm,
  type TermValues,
} from './list-filter-term'
export { findModus, getModiForElementcategory, type ListFilterTermModus, MODI } from './modes'
export {
  describeEmptySearch,
  getLoneSearch,
  getSearchText,
  narrowFilter,
  searchInFilter,
  withoutSearch,
} from './search'

declare module '#client/core' {
  interface Texts extends FilterTexts {}
}
type FilterTexts = typeof texts
