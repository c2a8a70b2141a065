/** A list can give its entries the colour of their first category in one of its fields. */
import type { ListEntry } from '#contract/entries'
import type { Category, List, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '../elements/element-categories'

/** In the list's settings, under `colorfulEntries`. */
export interface ColorfulEntriesSettings {
  categoriesElementUuid: string
}

export function findColorfulCategory({
  list,
  listElements,
  listEntry,
}: {
  list: Pick<List, 'settings'>
  listElements: readonly ListElement[]
  listEntry: ListEntry
}): Category | null {
  const settings = list.settings?.colorfulEntries as ColorfulEntriesSettings | null | undefined
  const field = settings && listElements.find(({ uuid }) => uuid === settings.categoriesElementUuid)
  if (field?.elementcategory !== elementcategoriesByName.Categories.id) return null
  const [first] = listEntry[`${field.uuid}_categories`] ?? []
  return field.elementData?.predefinedCategories?.find(({ id }) => id === first) ?? null
}
