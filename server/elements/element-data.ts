/**
 * What the settings of a field hold besides what people choose: ids of categories, the list that references lead to.
 */
import type { Category, ElementData, ListElement } from '#contract/lists'
import { dateElementBusinessDataNow } from '#shared/constants/data-model/fields'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { checkEntryValues } from '#shared/entries/check-values'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { mergeCategories } from '#shared/views/categories'
import { findRecords } from '../lists/records'
import { listTarget, requireRight, type WriteContext } from '../rights/rights'
import type { Database } from '../runtime'

type Element = Pick<ListElement, 'uuid' | 'elementcategory' | 'elementData'>

/** New entries begin with them, so they have to be of the form that entries hold. */
export function refuseWrongDefaults({ uuid, elementcategory }: Element, businessData: object | null | undefined): void {
  const values = Object.entries(businessData ?? {}).filter(
    ([key, value]) => !(key === 'date' && value === dateElementBusinessDataNow),
  )
  const named = Object.fromEntries(values.map(([key, value]) => [`${uuid}_${key}`, value]))
  const wrong = checkEntryValues(named, { [uuid]: { uuid, elementcategory } as ListElement })
  if (wrong.length) throw new TavrikError('API_VALIDATION_FAILED', 'businessData does not fit the type of the field')
}

export function completeElementData(
  writing: WriteContext,
  { elementcategory, elementData: held }: Element,
  given: ElementData,
): ElementData {
  if (elementcategory === elementcategoriesByName.Categories.id) {
    return {
      ...given,
      predefinedCategories: takeCategories(writing, given.predefinedCategories ?? [], held?.predefinedCategories ?? []),
    }
  }
  return elementcategory === elementcategoriesByName.References.id
    ? { ...given, ...findChildList(writing, given, held) }
    : given
}

function takeCategories({ database, now }: WriteContext, given: unknown, held: readonly Category[]): Category[] {
  const isCategory = (category: Partial<Category> | null) =>
    typeof category?.name === 'string' && typeof category.colorHex === 'string'
  if (!Array.isArray(given) || !given.every(isCategory))
    throw new TavrikError('API_VALIDATION_FAILED', 'predefinedCategories is no list of categories')
  return mergeCategories(given, held, now).map(category => ({
    ...category,
    id: category.id ?? nextCategoryId(database),
    uuid: category.uuid ?? createUUID(),
  }))
}

const nextCategoryId = (database: Database) =>
  (database.prepare('UPDATE lastCategory SET id = id + 1 RETURNING id').get() as { id: number }).id

/**
 * Entries here show titles of that list, and with a mirror write into it: so whoever leads a field there needs these
 * rights.
 */
function findChildList(
  writing: WriteContext,
  { childListUUID, mirrorElementUUID }: ElementData,
  held: ElementData | null | undefined,
): ElementData {
  const [list] = childListUUID ? findRecords(writing.database, 'lists', 'uuid = ?', childListUUID) : []
  if (!list) return { childListUUID: undefined, childList: undefined, mirrorElementUUID: undefined }
  const place = listTarget(list.id as number)
  const isLedAnew = childListUUID !== held?.childListUUID
  if (isLedAnew) requireRight(writing, place, 'getListEntries')
  if (mirrorElementUUID && (isLedAnew || mirrorElementUUID !== held?.mirrorElementUUID))
    requireRight(writing, place, 'updateListElements')
  return { childList: { id: list.id as number, uuid: list.uuid } }
}
