import { mapValues, omit, pick } from 'es-toolkit'
import type { ElementData, List, ListElement } from '#contract/lists'
import type { CopiedList } from '../../belongings/define-belongings'
import { inExpression } from '../../belongings/ids-in-settings'
import type { Translation } from '../../belongings/translation'
import { completeElementData } from '../../elements/element-data'
import type { WriteContext } from '../../rights/rights'
import { addRecord, changeRecord } from '../records'

/**
 * References lead to the copy of their list where there is one. Else they lead where they did, but the mirror there
 * stays the original's.
 */
function ledAnew({ childListUUID }: ElementData, copies: readonly List[]): ElementData {
  if (!childListUUID) return {}
  const copy = copies.find(({ uuid }) => uuid === childListUUID)
  return copy ? { childList: { id: copy.id, uuid: copy.uuid } } : { mirrorElementUUID: null }
}

interface Copying {
  elements: readonly ListElement[]
  listId: number
  translation: Translation
  /** All lists that are being made. */
  copies: readonly List[]
}

export function cloneElements(
  writing: WriteContext,
  { elements, listId, translation, copies }: Copying,
): CopiedList['elements'] {
  const { database, now } = writing
  return elements.map(original => {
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
    if (elementData) Object.assign(elementData, ledAnew(elementData, copies))
    if (elementData?.mirrorElementUUID && !translation.has(original.elementData?.mirrorElementUUID as string))
      elementData.mirrorElementUUID = null
    if (Array.isArray(businessData?.categories))
      businessData.categories = businessData.categories.flatMap(id => translation.find('category', id) ?? [])
    // It reads other lists only while whoever made the copy may.
    if (copy.formulaData) Object.assign(copy.formulaData, { userId: writing.caller.user?.id })
    const added = addRecord(database, 'elements', { ...copy, listId, created_at: now, updated_at: now })
    translation.add('field', original, added)
    return [original, added] as const
  })
}

/** Once all fields of all copies are there: formulas name categories, and fields of other lists in their filters. */
export const translateFormulas = (
  { database }: WriteContext,
  elements: CopiedList['elements'],
  translation: Translation,
): CopiedList['elements'] =>
  elements.map(([original, copy]) => {
    if (!copy.formulaData) return [original, copy]
    const formulaData = mapValues(copy.formulaData, part => inExpression(part, translation))
    return [original, changeRecord(database, 'elements', copy.id, { formulaData })]
  })
