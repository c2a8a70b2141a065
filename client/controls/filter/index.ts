/** Filters as users build them: terms, their modes and values. */
import type texts from '#localization/en/controls.filter.json'

export { AddFilterTermDialog, addFilterTerm, type ModusOption, SelectFilterModusDialog } from './choose-terms'
export { FilterTerms, TermModus, TermValue } from './filter-terms'
export { removeFilterTerm, selectFilterModus } from './term-changes'

declare module '#client/core' {
  interface Texts extends FilterEditorTexts {}
}
type FilterEditorTexts = typeof texts
