import type { ListFilter, ListFilterTerm, ListFilterTermModus, TermValues } from '#client/filters'

export interface TermEditorProps {
  filter: ListFilter
  term: ListFilterTerm
  /** Pickers become pages of the dialog with this key. */
  dialogContainerKey?: string
  /** The term stands ready for whoever wants it: one of few values is not chosen for them. */
  canWait?: boolean
}

/** A term counts from the moment that it has a value, or a mode that needs none. */
export function setTermValues({ filter, term }: TermEditorProps, values: TermValues, isGiven: boolean): void {
  Object.assign(term, values, { active: isGiven || term.modus?.alwaysActive === true })
  filter.filterCriteriaChanged()
}

const isRange = ({ elementcategory: { filterKeys } }: ListFilterTerm) => filterKeys.includes('numberTo')

/** Each comparison reads its own end of a range. */
export function boundsFor(modus: ListFilterTermModus | null, number: number | null): TermValues {
  return {
    numberFrom: modus?.serverName === 'greaterOrEqual' || modus?.serverName === 'equals' ? number : null,
    numberTo: modus?.serverName === 'lessOrEqual' || modus?.serverName === 'equals' ? number : null,
  }
}
export const numberOf = ({ numberFrom, numberTo }: ListFilterTerm): number | null => {
  const number = numberFrom ?? numberTo ?? null
  return number === null ? null : Number(number)
}

/** Announces only what changes the entries: a term without a value counts as little in one mode as in another. */
export function selectFilterModus(
  filter: ListFilter,
  term: ListFilterTerm,
  modus: ListFilterTermModus,
  negated: boolean,
): void {
  if (term.modus?.serverName === modus.serverName && term.negated === negated) return
  // The number moves to where the new mode looks for it.
  const values = isRange(term) ? boundsFor(modus, numberOf(term)) : {}
  Object.assign(term, values, { modus, negated, active: term.active || modus.alwaysActive })
  if (term.active) filter.filterCriteriaChanged()
}

/** The last one stays. */
export function removeFilterTerm(filter: ListFilter, term: ListFilterTerm): void {
  if (filter.termCount <= 1) return
  filter.removeTerm(term)
  if (term.active) filter.filterCriteriaChanged()
}
