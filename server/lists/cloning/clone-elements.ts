import { mapValues, omit, pick, sortBy } from 'es-toolkit'
import type { ElementData, List, ListElement } from '#contract/lists'
import type { CopiedList } from '../../belongings/define-belongings'
import { inExpression } from '../../belongings/ids-in-settings'
import type { Translation } from '../../belongings/translation'
import { completeElementData } from '../../elements/element-data'
import { signCopy } from '../../rights/copied-fields'
import type { WriteContext } from '../../rights/rights'
import { addRecord, changeRecord } from '../records'

/**
 * References lead to the copy of their list where there is one. Else they lead where they did, but the mirror there
 * stays the original's.
 */
function ledAnew({ childListUUID }: ElementData, copies: readonly List[]): ElementData {
  const copy = copies.find(({ uuid }) => uuid === childListUUID)
  return copy ? { childList: { id: copy.id, uuid: copy.uuid } } : { mirrorElementUUID: null }
}

interface Copying {
  translation: Translation
  /** The lists that are being made, each with the fields of its original. */
  copies: readonly (readonly [copy: List, fields: readonly ListElement[]])[]
}

/**
 * Answers with the fields of each copy. They are made in the order in which the originals were, through all lists: of two
 * that refer to each other the second is the mirror of the first.
 */
export function cloneElements(writing: WriteContext, { copies, translation }: Copying): CopiedList['elements'][] {
  const lists = copies.map(([copy]) => copy)
  const cloned = new Map(
    sortBy(
      copies.flatMap(([{ id: listId }, fields]) => fields.map(original => ({ original, listId }))),
      [({ original }) => original.id],
    ).map(({ original, listId }) => [
      original,
      cloneElement(writing, original, { listId, translation, copies: lists }),
    ]),
  )
  return copies.map(([, fields]) => fields.map(original => [original, cloned.get(original) as ListElement] as const))
}

interface CopyingOne {
  listId: number
  translation: Translation
  copies: readonly List[]
}

function cloneElement(
  writing: WriteContext,
  original: ListElement,
  { listId, translation, copies }: CopyingOne,
): ListElement {
  const { database, now } = writing
  const copy = translation.apply(omit(original, ['id', 'shortId']))
  const { elementData, businessData } = copy
  const categories = elementData?.predefinedCategories
  if (categories) {
    const predefinedCategories = categories.map(category => omit(category, ['id']))
    Object.assign(
      elementData,
      completeElementData(writing, pick(copy, ['uuid', 'elementcategory']), { predefinedCategories }),
    )
    for (const [index, category] of categories.entries())
      translation.add('category', category, elementData.predefinedCategories?.[index] ?? {})
  }
  if (elementData?.childListUUID) Object.assign(elementData, ledAnew(elementData, copies))
  if (elementData?.mirrorElementUUID && !translation.has(original.elementData?.mirrorElementUUID as string))
    elementData.mirrorElementUUID = null
  if (Array.isArray(businessData?.categories))
    businessData.categories = businessData.categories.flatMap(id => translation.find('category', id) ?? [])
  const added = addRecord(database, 'elements', { ...copy, listId, created_at: now, updated_at: now })
  translation.add('field', original, added)
  return added
}

/**
 * Once all fields of all copies are there: formulas name categories, and fields of other lists in their filters. What
 * they may read is known only then.
 */
export function finishFields(
  writing: WriteContext,
  elements: CopiedList['elements'],
  translation: Translation,
): CopiedList['elements'] {
  const finished = elements.map(([original, copy]) => {
    const formulaData = copy.formulaData && mapValues(copy.formulaData, part => inExpression(part, translation))
    return signCopy(writing, original, { ...copy, formulaData })
  })
  return elements.map(([original, copy], index) => [
    original,
    changeRecord(writing.database, 'elements', copy.id, finished[index] ?? {}),
  ])
}
