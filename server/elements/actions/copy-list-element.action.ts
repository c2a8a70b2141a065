import { pick } from 'es-toolkit'
import { checked } from '#contract/check'
import { elementActions } from '#contract/elements'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { neededRights } from '#contract/rights'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import { typeNameOf } from '#shared/entries/rules'
import { pickFieldValues } from '#shared/entries/values'
import { defineAction } from '../../action'
import { changeRecord } from '../../lists/records'
import { fillTemplates } from '../../recurrence/fill-templates'
import { signCopy } from '../../rights/copied-fields'
import { addElementBehind, changeElement, getElementFor } from '../elements'
import { fillEntries } from '../fill'
import { hideLike } from '../hide-like'

const naming = pick(elementActions.UPDATE_LIST_ELEMENT.payload, ['name', 'description'])
const categoriesOf = ({ elementData }: ListElement) => elementData?.predefinedCategories ?? []

/** The copy has categories of its own, in the same order. It plays no part in the list, and is nobody's mirror. */
function copySettings(original: ListElement): object {
  const { elementData } = original
  if (typeNameOf(original) === 'References') return { ...elementData, mirrorElementUUID: null }
  if (typeNameOf(original) !== 'Categories') return { ...elementData }
  return {
    ...elementData,
    predefinedCategories: categoriesOf(original).map(category => pick(category, ['name', 'colorHex', 'deprecated_at'])),
  }
}

function translateCategories(original: ListElement, copy: ListElement, ids: unknown): number[] {
  const placeOf = (id: unknown) => categoriesOf(original).findIndex(category => category.id === id)
  return (Array.isArray(ids) ? ids : []).flatMap(id => categoriesOf(copy)[placeOf(id)]?.id ?? [])
}

function copyValues(original: ListElement, copy: ListElement, entry: ListEntry): EntryValues | undefined {
  const values = Object.entries(pickFieldValues([original], entry)).map(([name, value]) => {
    const key = name.slice(original.uuid.length)
    return [copy.uuid + key, key === '_categories' ? translateCategories(original, copy, value) : value]
  })
  return values.length ? Object.fromEntries(values) : undefined
}

export default defineAction('COPY_LIST_ELEMENT', call => {
  const { listId, uuid } = call.identifiers
  const { newElementParams, uuidOfElementToCopy, copyEntryValues } = call.payload
  const original = getElementFor(call, neededRights.COPY_LIST_ELEMENT, listId, uuidOfElementToCopy)
  const { name = original.name, description = original.description } = checked(
    pick(newElementParams as ListElement, ['name', 'description']),
    naming,
  )
  const { elementcategory, businessData, formulaData } = original
  let copy = addElementBehind(call, original, uuid, {
    name,
    description,
    elementcategory,
    businessData,
    elementData: copySettings(original),
  })
  copy = changeRecord(call.database, 'elements', copy.id, signCopy(call, original, { ...copy, formulaData }))
  if (typeNameOf(copy) === 'Categories') {
    copy = changeElement(call, copy, {
      businessData: { categories: translateCategories(original, copy, businessData?.categories), categories_sort: [] },
    })
  }
  const hidden = hideLike(call, original, copy)
  // A file belongs to one field of one entry.
  const hasValues = copyEntryValues && typeNameOf(copy) !== 'Files' && !isEntryValueReadOnlyForElement(copy)
  const copyFrom = (entry: ListEntry) => copyValues(original, copy, entry)
  const filled = hasValues ? [...fillEntries(call, listId, copyFrom), ...fillTemplates(call, listId, copyFrom)] : []
  return { result: copy, changes: [...hidden, { resource: 'LIST_ELEMENT', after: copy }, ...filled] }
})
