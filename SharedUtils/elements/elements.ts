/** What a field is for in its list, and whether people set its values themselves. */
import type { ListElement } from '#contract/lists'
import type { ElementResourceRole } from '../constants/data-model/resources'
import { type Elementcategory, TavrikElementcategories } from './element-categories'

type WithRole = Pick<ListElement, 'resourceRole'>

const hasRole = (role: ElementResourceRole) => (element: WithRole) => element.resourceRole === role
export const isElementTitle = hasRole('title')
export const isElementStage = hasRole('stage')
export const isElementNotes = hasRole('notes')
export const isElementDueDate = hasRole('dueDate')
export const isElementAssignments = hasRole('assignments')
export const isElementFiles = hasRole('files')
export const isElementTags = hasRole('tags')
export const isElementWorkload = hasRole('workload')
export const isElementSubpages = hasRole('subpages')

/** Formulas and the entry's own dates and people: no way of changing them is offered. */
export const isEntryValueReadOnlyForElementcategory = ({ canSet }: Pick<Elementcategory, 'canSet'>): boolean => !canSet

/** Its values are worked out from an expression. */
export const hasFormula = ({ formulaData }: Pick<ListElement, 'formulaData'>): boolean =>
  Boolean(formulaData && 'expression' in formulaData && formulaData.expression)

/** The list that the field leads to has one that refers back. */
export const isPaired = ({ elementData }: Pick<ListElement, 'elementData'>): boolean =>
  typeof elementData?.mirrorElementUUID === 'string'

/**
 * Texts, numbers and categories, too, can be worked out from an expression. A type that is not known here is better
 * left alone.
 */
export function isEntryValueReadOnlyForElement({
  elementcategory,
  formulaData,
}: Pick<ListElement, 'elementcategory' | 'formulaData'>): boolean {
  const type = TavrikElementcategories.find(({ id }) => id === elementcategory)
  return !type || isEntryValueReadOnlyForElementcategory(type) || hasFormula({ formulaData })
}

/** Undefined for a field that holds any numbers. */
function findCurrencyCode({ elementData }: ListElement): string | undefined {
  const { format, currencyFormat } = (elementData ?? {}) as {
    format?: { name?: string } | null
    currencyFormat?: { code?: string } | null
  }
  return format?.name === 'currency' ? currencyFormat?.code : undefined
}
/** € 5 are not $ 5. A number without a currency can become either. */
export function haveOneCurrency(...fields: readonly ListElement[]): boolean {
  const codes = fields.flatMap(field => findCurrencyCode(field) ?? [])
  return new Set(codes).size < 2
}

/**
 * Whether a field of another list can take the values of one here. Links lead into a certain list, and what is worked out
 * takes no value: there it can only follow from the others, under the same name.
 */
export const canTakeValuesOf = (other: ListElement, own: ListElement): boolean =>
  own.elementcategory === other.elementcategory &&
  haveOneCurrency(own, other) &&
  (own.elementData?.childListUUID ?? null) === (other.elementData?.childListUUID ?? null) &&
  (!hasFormula(other) || (hasFormula(own) && own.name.toLowerCase() === other.name.toLowerCase()))
