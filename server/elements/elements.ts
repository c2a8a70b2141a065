/** The fields of a list: how they are read, and what becomes of what people say about them. */
import type { AllId, PayloadOf } from '#contract/define'
import { type Category, type ElementData, hasAllId, type List, type ListElement } from '#contract/lists'
import { withOtherSettings } from '#shared/elements/change-settings'
import { elementcategoriesById, type FieldTypeId } from '#shared/elements/element-categories'
import { TavrikError } from '#shared/errors/errors'
import { seesElement } from '#shared/lists/sees-element'
import type { Permission } from '#shared/people/roles'
import { getTaskData } from '#shared/tasks/tasks'
import { isFormerMap } from '#shared/views/former-map'
import { addRecord, changeRecord, findRecords, getRecord } from '../lists/records'
import { listTarget, type ReadContext, requireRight, type WriteContext } from '../rights/rights'
import type { Database } from '../runtime'
import { completeElementData, refuseWrongDefaults, takeDefaultCategories } from './element-data'
import { takeFormula } from './formulas'

const maxDescriptionLength = 65_535

/** In their order. */
export const readElements = (database: Database, listId: number): ListElement[] =>
  findRecords(database, 'elements', 'listId = ? AND deprecated_at IS NULL ORDER BY sortOrder, id', listId)
export const readArchivedElements = (database: Database, listId: number): ListElement[] =>
  findRecords(database, 'elements', 'listId = ? AND deprecated_at IS NOT NULL ORDER BY deprecated_at DESC, id', listId)

export function getElement(database: Database, listId: number, allId: AllId): ListElement {
  const element = findRecords(database, 'elements', 'listId = ?', listId).find(each => hasAllId(each, allId))
  if (!element) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  return element
}

/** The live ones as this person sees them. */
export function readSeenElements(from: ReadContext, listId: number): ListElement[] {
  const right = requireRight(from, listTarget(listId), 'getListElements')
  return readElements(from.database, listId).filter(element => seesElement(right, element))
}

/** A field with which the caller may do that, archived or not. What is hidden from them is not there. */
export function getElementFor(from: ReadContext, permission: Permission, listId: number, allId: AllId): ListElement {
  const right = requireRight(from, listTarget(listId), permission)
  const element = getElement(from.database, listId, allId)
  if (!seesElement(right, element)) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  return element
}

function getType(id: number) {
  if (!Object.hasOwn(elementcategoriesById, id))
    throw new TavrikError('API_VALIDATION_FAILED', 'elementcategory names no field type')
  return elementcategoriesById[id as FieldTypeId]
}

/** A list has one field of some types at most. */
export function refuseSecond(others: readonly ListElement[], elementcategory: number): void {
  const { singleton, name } = getType(elementcategory)
  if (singleton && others.some(other => other.elementcategory === elementcategory)) {
    throw new TavrikError('NOT_ELIGIBLE', `A list has one ${name} field at most`)
  }
}

/** Behind the others. The first text field holds the titles of the entries. */
export function addElement(
  writing: WriteContext,
  listId: number,
  uuid: string,
  given: PayloadOf<'CREATE_LIST_ELEMENT'>,
): ListElement {
  const { database, now } = writing
  // Entries name their values by it.
  if (!/^[\da-f-]{36}$/i.test(uuid)) throw new TavrikError('API_VALIDATION_FAILED', 'A new field needs a uuid')
  const { id, name, businessDataDefaults, elementDataDefaults } = getType(given.elementcategory)
  const others = readElements(database, listId)
  refuseSecond(others, id)
  const businessData = { ...businessDataDefaults, ...given.businessData }
  const elementData = { ...elementDataDefaults, ...given.elementData }
  return addRecord(database, 'elements', {
    uuid,
    listId,
    elementcategory: id,
    isPrimary: name === 'Textfield' && !others.some(({ isPrimary }) => isPrimary),
    sortOrder: Math.max(-1, ...others.map(({ sortOrder }) => sortOrder ?? 0)) + 1,
    resourceRole: given.resourceRole,
    ...describe(writing, { uuid, elementcategory: id, listId }, { ...given, businessData, elementData }),
    name: given.name.trim(),
    created_at: now,
    updated_at: now,
  })
}

/** What was made from a field stands right behind it. */
export function addElementBehind(
  writing: WriteContext,
  original: ListElement,
  uuid: string,
  given: PayloadOf<'CREATE_LIST_ELEMENT'>,
): ListElement {
  const { listId, sortOrder = 0 } = original
  const next =
    readElements(writing.database, listId).find(other => (other.sortOrder ?? 0) > sortOrder)?.sortOrder ?? sortOrder + 2
  return changeRecord(writing.database, 'elements', addElement(writing, listId, uuid, given).id, {
    sortOrder: (sortOrder + next) / 2,
  })
}

export function changeElement(
  writing: WriteContext,
  element: ListElement,
  given: PayloadOf<'UPDATE_LIST_ELEMENT'>,
): ListElement {
  const { database, now } = writing
  const changes = describe(writing, element, withOtherSettings(element, given))
  refuseLostStages(getRecord(database, 'lists', element.listId), element, changes.elementData)
  return changeRecord(database, 'elements', element.id, { ...changes, updated_at: now })
}

/** Tasks need to be either open or done. */
function refuseLostStages(list: List, element: ListElement, elementData: ElementData | null | undefined): void {
  if (!elementData?.predefinedCategories) return
  const { todo, done } = getTaskData({ list, listElements: [element] }) ?? {}
  const isLost = (stage: Category | undefined) =>
    stage && elementData.predefinedCategories?.some(({ id, deprecated_at }) => id === stage.id && deprecated_at)
  if (isLost(todo) || isLost(done)) throw new TavrikError('NOT_ELIGIBLE', 'Tasks need what is open and what is done')
}

function describe(
  writing: WriteContext,
  element: Pick<ListElement, 'uuid' | 'elementcategory' | 'elementData' | 'businessData' | 'listId'> &
    Partial<Pick<ListElement, 'id' | 'formulaData'>>,
  given: PayloadOf<'UPDATE_LIST_ELEMENT'>,
) {
  const { name, description, elementData, formulaData } = given
  if ((description?.length ?? 0) > maxDescriptionLength) throw new TavrikError('LIST_ELEMENT_DESCRIPTION_TOO_LONG')
  const settings = elementData && completeElementData(writing, element, elementData as ElementData)
  if (settings?.mindmapData && !isFormerMap(settings.mindmapData))
    throw new TavrikError('API_VALIDATION_FAILED', 'This is no mind map')
  // Whoever archives a category may not know that new entries begin with it.
  const businessData = given.businessData ?? (settings?.predefinedCategories && element.businessData)
  const defaults =
    businessData &&
    takeDefaultCategories({ elementData: settings ?? element.elementData }, businessData as Record<string, unknown>)
  refuseWrongDefaults(element, defaults)
  return {
    name: name?.trim(),
    description,
    businessData: defaults,
    elementData: settings,
    formulaData: formulaData && takeFormula(writing, element, formulaData),
  }
}
