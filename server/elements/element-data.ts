/**
 * What the settings of a field hold besides what people choose: ids of categories, the list that references lead to.
 */
import { pick } from 'es-toolkit'
import type { Category, ElementData, ListElement } from '#contract/lists'
import { dateElementBusinessDataNow } from '#shared/constants/data-model/fields'
import { elementcategoriesById, elementcategoriesByName, type ValueKind } from '#shared/elements/element-categories'
import { checkEntryValues } from '#shared/entries/check-values'
import { TavrikError } from '#shared/errors/errors'
import { numberFormats } from '#shared/formats/numbers'
import { createUUID } from '#shared/utils/random'
import { mergeCategories } from '#shared/views/categories'
import { findRecords } from '../lists/records'
import { endLent } from '../rights/lent'
import { listTarget, requireRight, type WriteContext } from '../rights/rights'
import type { Database } from '../runtime'

type Element = Pick<ListElement, 'uuid' | 'elementcategory' | 'elementData'> & Partial<Pick<ListElement, 'id'>>

/** New entries begin with them, so they have to be of the form that entries hold. */
export function refuseWrongDefaults({ uuid, elementcategory }: Element, businessData: object | null | undefined): void {
  const values = Object.entries(businessData ?? {}).filter(
    ([key, value]) => !(key === 'date' && value === dateElementBusinessDataNow),
  )
  const named = Object.fromEntries(values.map(([key, value]) => [`${uuid}_${key}`, value]))
  const wrong = checkEntryValues(named, { [uuid]: { uuid, elementcategory } as ListElement })
  if (wrong.length) throw new TavrikError('API_VALIDATION_FAILED', 'businessData does not fit the type of the field')
}

/**
 * A default category that is as new as its field is named by its `uuid`: nobody knows its id yet. One that is archived
 * is no default any more.
 */
export function takeDefaultCategories(
  { elementData }: Pick<Element, 'elementData'>,
  businessData: Record<string, unknown>,
): Record<string, unknown> {
  const { categories } = businessData
  if (!Array.isArray(categories)) return businessData
  const held = elementData?.predefinedCategories ?? []
  const byName = new Map<unknown, Category>(
    held.flatMap(category => [category.id, category.uuid].map(name => [name, category])),
  )
  const live = categories.filter(named => !byName.get(named)?.deprecated_at)
  return { ...businessData, categories: live.map(named => (typeof named === 'string' ? byName.get(named)?.id : named)) }
}

const isObject = (value: unknown) => typeof value === 'object' && !Array.isArray(value)
const isOfKind: Partial<Record<ValueKind, (value: unknown) => boolean>> = {
  boolean: value => typeof value === 'boolean',
  text: value => typeof value === 'string',
  array: Array.isArray,
  json: value => typeof value === 'object',
}

/** Of the type's own settings, and of the form that every client relies on. Others are left out. */
function checkSettings({ elementcategory }: Element, given: ElementData): ElementData {
  const { elementDataDefinition } = elementcategoriesById[elementcategory]
  const settings = Object.entries(given).filter(([key]) => Object.hasOwn(elementDataDefinition, key))
  const wrong = settings.find(([key, value]) => {
    const kind = elementDataDefinition[key]?.type
    return value !== null && value !== undefined && kind && isOfKind[kind]?.(value) === false
  })
  const { format, currencyFormat } = given as { format?: { name?: unknown } | null; currencyFormat?: unknown }
  const isFormat = !format || (isObject(format) && numberFormats.some(({ name }) => name === format.name))
  if (wrong || !isFormat || !isObject(currencyFormat ?? null))
    throw new TavrikError('API_VALIDATION_FAILED', `elementData.${wrong?.[0] ?? 'format'} does not fit the type`)
  return Object.fromEntries(settings)
}

export function completeElementData(writing: WriteContext, element: Element, unchecked: ElementData): ElementData {
  const { elementcategory, elementData: held } = element
  const given = checkSettings(element, unchecked)
  if (elementcategory === elementcategoriesByName.Categories.id) {
    return {
      ...given,
      predefinedCategories: takeCategories(writing, given.predefinedCategories ?? [], held?.predefinedCategories ?? []),
    }
  }
  return elementcategory === elementcategoriesByName.References.id
    ? { ...given, ...findChildList(writing, element, { ...given, ...pick(unchecked, ['adopts']) }) }
    : given
}

/** More have no room in a record. */
const maxCategories = 40_000

function takeCategories({ database, now }: WriteContext, given: unknown, held: readonly Category[]): Category[] {
  const isCategory = (category: Partial<Category> | null) =>
    typeof category?.name === 'string' && typeof category.colorHex === 'string'
  if (!Array.isArray(given) || given.length > maxCategories || !given.every(isCategory))
    throw new TavrikError('API_VALIDATION_FAILED', 'predefinedCategories is no list of categories')
  return mergeCategories(given, held, now).map(category => ({
    ...category,
    id: category.id ?? nextCategoryId(database),
    uuid: category.uuid ?? createUUID(),
  }))
}

const nextCategoryId = (database: Database) =>
  (database.prepare('UPDATE lastCategory SET id = id + 1 RETURNING id').get() as { id: number }).id

/** Whoever sends it wants the field to go on with their own rights. */
interface Adopting {
  adopts?: unknown
}

/**
 * Entries here show titles of that list, and with a mirror write into it: so whoever leads a field there needs these
 * rights.
 */
function findChildList(
  writing: WriteContext,
  { id, elementData: held }: Element,
  given: ElementData & Adopting,
): ElementData {
  const { childListUUID, mirrorElementUUID } = { ...pick(held ?? {}, ['childListUUID', 'mirrorElementUUID']), ...given }
  // Its values are entries of the list that it was made for.
  if (held?.childListUUID && childListUUID !== held.childListUUID)
    throw new TavrikError('NOT_ELIGIBLE', 'A field goes on referring to the same list')
  const [list] = childListUUID ? findRecords(writing.database, 'lists', 'uuid = ?', childListUUID) : []
  if (!list) return { childListUUID: undefined, childList: undefined, mirrorElementUUID: undefined }
  const place = listTarget(list.id)
  const isLedAnew = childListUUID !== held?.childListUUID
  const isAdopted = given.adopts === true
  if (isLedAnew || isAdopted) requireRight(writing, place, 'getListEntries')
  const isMirroredAnew = Boolean(mirrorElementUUID) && (isLedAnew || mirrorElementUUID !== held?.mirrorElementUUID)
  if (isMirroredAnew) requireRight(writing, place, 'updateListElements')
  const isOwn = isLedAnew || isMirroredAnew || isAdopted
  if (isOwn && id !== undefined) endLent(writing.database, 'elementId', id)
  const userId = isOwn ? writing.caller.user?.id : held?.userId
  return { childListUUID, mirrorElementUUID, userId, childList: { id: list.id, uuid: list.uuid } }
}
