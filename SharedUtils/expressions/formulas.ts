/** Which fields can have a formula, what a new one begins with, and through which fields it reaches other entries. */
import type { ListElement } from '#contract/lists'
import type { Elementcategory, FieldTypeName } from '../elements/element-categories'
import { hasFormula } from '../elements/elements'
import { typeNameOf } from '../entries/rules'
import {
  buildAggregateEntryReferencesToCategoriesExpression,
  buildCategoriesElementValueExpression,
  buildEntryElementValueExpression,
  buildFormatEntryIdentifiersExpression,
  buildFormulaIterationEntryExpression,
  buildNumberElementValueExpression,
  buildTemplateExpression,
  buildTextfieldElementValueExpression,
} from './build'
import { type ExpressionNode, kindsByName } from './nodes'
import { type Fields, type Reads, readExpression, referencedListIdOf } from './reads'

type NamedType = Pick<Elementcategory, 'name'>
type Field = ListElement | null | undefined

const beginnings: { readonly [Name in FieldTypeName]?: () => ExpressionNode } = {
  Textfield: buildTextfieldElementValueExpression,
  Number: buildNumberElementValueExpression,
  Categories: () =>
    buildCategoriesElementValueExpression({ categories: buildAggregateEntryReferencesToCategoriesExpression() }),
}

/** Null where values are not worked out. */
export const buildFormulaExpressionForElementcategory = ({ name }: NamedType): ExpressionNode | null =>
  beginnings[name]?.() ?? null

/** A text that tells each entry from the others. */
export const buildEntryIdentifierFormulaExpression = (): ExpressionNode =>
  buildTextfieldElementValueExpression({
    text: buildTemplateExpression([
      buildFormatEntryIdentifiersExpression({ entryIdentifiers: buildFormulaIterationEntryExpression() }),
    ]),
  })

export const isEntryReferencesElementcategory = ({ name }: NamedType): boolean =>
  kindsByName.references.fields?.includes(name) ?? false
export const isEntryReferencesElement = (element: Field): element is ListElement =>
  Boolean(element && isEntryReferencesElementcategory({ name: typeNameOf(element) }))
/** The list whose entries such a field names. */
export const getReferencedListIdFromElement = (element: Field): number | undefined =>
  isEntryReferencesElement(element) ? referencedListIdOf(element) : undefined

export const buildEntryReferencesExpressionForElement = ({
  element,
}: {
  element: Pick<ListElement, 'uuid'>
}): ExpressionNode =>
  buildEntryElementValueExpression({ element, entryIdentifiers: buildFormulaIterationEntryExpression() })

/** Fields that rest on this one, and the field itself: its own formula must not read them. */
export function findDependentElements(uuid: string, elements: readonly ListElement[]): ReadonlySet<string> {
  const fields = fieldsOf(elements)
  const found = new Set([uuid])
  const reads = elements.filter(hasFormula).map(element => ({ uuid: element.uuid, own: findRead(element, fields).own }))
  for (const ground of found) for (const other of reads) if (other.own.has(ground)) found.add(other.uuid)
  return found
}

/** Of the fields that can be seen, those that are worked out from hidden ones, be it of other entries or lists. */
export function findTellingElements(hidden: ReadonlySet<string>, elements: readonly ListElement[]): ListElement[] {
  const fields = fieldsOf(elements)
  const reads = elements.filter(hasFormula).map(element => {
    const { own, through } = findRead(element, fields)
    return { element, read: new Set([...own, ...through.flatMap(other => [...other.fields])]) }
  })
  const told = new Set(hidden)
  for (const ground of told) for (const { element, read } of reads) if (read.has(ground)) told.add(element.uuid)
  return elements.filter(({ uuid }) => told.has(uuid) && !hidden.has(uuid))
}

type FieldsOfList = (listId: number) => Fields | undefined

function fieldsOf(elements: readonly ListElement[]): FieldsOfList {
  const lists = new Map<number, Record<string, ListElement>>()
  for (const element of elements) {
    const fields = lists.get(element.listId) ?? {}
    fields[element.uuid] = element
    lists.set(element.listId, fields)
  }
  return listId => lists.get(listId)
}

function findRead(element: ListElement, fields: FieldsOfList): Pick<Reads, 'own' | 'through'> {
  try {
    const { expression } = element.formulaData as { expression: object }
    return readExpression(expression, element, fields)
  } catch {
    // A formula that can't be worked out any more reads nothing.
    return { own: new Set(), through: [] }
  }
}
