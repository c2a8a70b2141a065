/** Which field of a list groups its pages, and which one holds their text. */
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'

export interface WikiSettings {
  groupByElementShortId?: string
  textElementShortId?: string
  /** The text of the landing page. */
  mainTextData?: { text: string; textType: 'plain' | 'html' | 'markdown' }
}

const isOf = (name: FieldTypeName) => {
  const { id } = elementcategoriesByName[name]
  return ({ elementcategory }: ListElement) => elementcategory === id
}
export const isSubentries = isOf('Subentries')
export const isCategories = isOf('Categories')
export const isPersons = isOf('Persons')
const isText = isOf('Textfield')
const groupingTypes = [isSubentries, isCategories, isPersons]

const findNamed = (elements: readonly ListElement[], shortId: string | undefined) =>
  shortId === undefined ? undefined : elements.find(element => element.shortId === shortId)

/** Those that pages can be grouped by. */
export const findSelectableElements = (elements: readonly ListElement[]): ListElement[] => [
  ...elements.filter(element => groupingTypes.some(isOfType => isOfType(element))),
  ...elements.filter(({ isPrimary }) => isPrimary),
]

/** The chosen field, unless it is gone or can't group; else the first of the best type there is. */
export function findGroupByElement(
  elements: readonly ListElement[],
  { groupByElementShortId }: WikiSettings,
): ListElement | undefined {
  const selectable = findSelectableElements(elements)
  const first = groupingTypes.map(isOfType => elements.find(isOfType)).find(element => element !== undefined)
  return findNamed(selectable, groupByElementShortId) ?? first ?? selectable.at(-1)
}

export const findTextElements = (elements: readonly ListElement[]): ListElement[] =>
  elements.filter(element => isText(element) && !element.isPrimary)

export function findPageTextElement(
  elements: readonly ListElement[],
  { textElementShortId }: WikiSettings = {},
): ListElement | undefined {
  const texts = findTextElements(elements)
  return findNamed(texts, textElementShortId) ?? texts[0]
}
