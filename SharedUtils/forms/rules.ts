/** The rules of a page while people edit them: under which answers something happens. */
import type { ListElement } from '#contract/lists'
import { type FilterOperator, type FilterTermModus, filterTermModi } from '../constants/data-model/filters'
import { elementcategoriesById, type FieldTypeName } from '../elements/element-categories'
import type { FilterTerm, FilterTree } from '../filters/filter-tree'
import { createUUID } from '../utils/random'
import { type FormControl, fieldTypeOf } from './controls'
import { controlsOf, type FormPage, type FormRule } from './pages'

const testable: readonly (FieldTypeName | undefined)[] = ['Textfield', 'Number', 'Categories', 'Checkbox']

/** Those whose answers a rule can ask for. */
export const findTestableControls = (pages: readonly FormPage[]): FormControl[] =>
  controlsOf(pages).filter(({ type, element }) => element && testable.includes(fieldTypeOf(type)))
/** Several may fill the same field. */
export const findControlOfTerm = (pages: readonly FormPage[], { elementId }: FilterTerm): FormControl | undefined =>
  controlsOf(pages).find(control => control.element && control.elementId === elementId)

export const operatorOf = ({ filter }: FormRule): FilterOperator => (filter.OR ? 'OR' : 'AND')
export const termsOf = (rule: FormRule): readonly FilterTerm[] => rule.filter[operatorOf(rule)]?.TERMS ?? []
export const makeFilter = (operator: FilterOperator, terms: readonly FilterTerm[]): FilterTree => ({
  [operator]: { TERMS: terms },
})

export type TermValue = string | number | null
export interface Condition {
  modus: FilterTermModus
  negated: boolean
  value: TermValue
}
const { EQUALS, LESS_OR_EQUAL, GREATER_OR_EQUAL, EMPTY } = filterTermModi
const typeOf = ({ elementcategory }: ListElement) => elementcategoriesById[elementcategory].name

/** Where a term holds what it compares with depends on its field, and of a number on how it compares. */
export function readCondition(term: FilterTerm, element: ListElement): Condition {
  const { modus, negated = false, text, numberFrom, numberTo, filterCategories, checked } = term
  const values: Partial<Record<FieldTypeName, TermValue | undefined>> = {
    Number: (modus === LESS_OR_EQUAL ? numberTo : numberFrom) ?? null,
    Categories: filterCategories?.[0] ?? null,
    Checkbox: checked ?? 'notSelected',
  }
  return { modus: modus ?? EQUALS, negated, value: values[typeOf(element)] ?? text ?? null }
}

export function makeTerm(element: ListElement, { modus, negated, value }: Condition): FilterTerm {
  const term = { elementId: element.id, modus, negated }
  const isIn = (...modi: FilterTermModus[]) => (modi.includes(modus) && value !== '' ? value : null)
  switch (typeOf(element)) {
    case 'Number':
      return { ...term, numberFrom: isIn(GREATER_OR_EQUAL, EQUALS), numberTo: isIn(LESS_OR_EQUAL, EQUALS) }
    case 'Categories':
      return { ...term, filterCategories: typeof value === 'number' && modus !== EMPTY ? [value] : [] }
    case 'Checkbox':
      return { ...term, checked: value === 'notSelected' ? 'notSelected' : 'selected' }
    default:
      return { ...term, text: modus === EMPTY ? '' : String(value ?? '') }
  }
}

/** Asks for the first question of the page, else of the form. Undefined where no answer can be asked for. */
export function makeFirstTerm(
  pages: readonly FormPage[],
  page: FormPage,
  modusOf: (element: ListElement) => FilterTermModus,
): FilterTerm | undefined {
  const element = (findTestableControls([page])[0] ?? findTestableControls(pages)[0])?.element
  return element ? makeTerm(element, { modus: modusOf(element), negated: false, value: null }) : undefined
}

export const makeRule = (term: FilterTerm): FormRule => ({
  key: createUUID(),
  filter: makeFilter('AND', [term]),
  action: { type: 'pageTransition', targetPageKey: null },
})

/** Without terms on what the form asks for no more. */
export const cleanRules = (rules: readonly FormRule[], pages: readonly FormPage[]): readonly FormRule[] =>
  rules.map(rule => ({
    ...rule,
    filter: makeFilter(
      operatorOf(rule),
      termsOf(rule).flatMap(term => {
        const element = findControlOfTerm(pages, term)?.element
        return element ? makeTerm(element, readCondition(term, element)) : []
      }),
    ),
  }))
