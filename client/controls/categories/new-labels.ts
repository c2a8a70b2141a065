/** Labels that come from a spreadsheet or a file and that their field lacks. */
import { uniqBy } from 'es-toolkit'
import type { Scope } from '#client/core'
import type { ListElement } from '#contract/lists'
import { addCategories } from '#shared/elements/add-categories'
import { splitNewNames } from '#shared/exchange/cells'
import { foldName } from '#shared/text/fold-name'
import { fieldViewOf } from '../field-views'

/** What is to fill one field. */
export interface FilledField {
  element: ListElement
  texts: readonly string[]
}

/** A name may hold a comma itself. */
export function findNewLabels({ element, texts }: FilledField): string[] {
  const { predefinedCategories = [], multiple, allowInlineCreation } = element.elementData ?? {}
  if (fieldViewOf(element).dialog !== 'categories' || allowInlineCreation === false) return []
  const known = new Set(predefinedCategories.filter(each => !each.deprecated_at).map(({ name }) => foldName(name)))
  const names = texts.flatMap(cell => (multiple === false || known.has(foldName(cell)) ? cell : splitNewNames(cell)))
  return uniqBy(names, foldName).flatMap(name => (foldName(name) && !known.has(foldName(name)) ? name.trim() : []))
}

/** Answers with the field as it is then. The ids of its labels come from the server. */
export function addLabels(
  scope: Scope,
  { listId, element, names }: { listId: number; element: ListElement; names: readonly string[] },
): Promise<ListElement> {
  const store = scope.service('TavrikStore')
  const predefinedCategories = addCategories(element.elementData?.predefinedCategories ?? [], names)
  const elementData = { ...element.elementData, predefinedCategories }
  const update = store.element({ listId, uuid: element.uuid }).update({ elementData })
  return store.dispatch(update, { waitForServerResponse: true })
}
