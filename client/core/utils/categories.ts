/** New categories of a field: the columns of a board, for instance. */
import { produce } from 'immer'
import type { Category, ListElement } from '#contract/lists'
import { getColorForNewCategory } from '#shared/formats/colors'
import { createUUID } from '#shared/utils/random'
import { text } from '../text/texts'

interface NewCategory {
  listElement: ListElement
  name?: string
  /** Dispatches the update of the field, and answers with the field as it is then. */
  save: (listElement: ListElement) => Promise<ListElement>
}

/** Answers with the category as it was saved. */
export async function createCategoryForListElement({
  listElement,
  name = text('KANBAN_VIEW.CHANGE_POSITION_CONTROL.CATEGORY'),
  save,
}: NewCategory) {
  const uuid = createUUID()
  const changed = produce(listElement, ({ elementData }) => {
    const categories = elementData?.predefinedCategories
    categories?.push({ uuid, name, colorHex: getColorForNewCategory(categories.length).colorHex, deprecated_at: null })
  })
  const saved = await save(changed)
  return saved.elementData?.predefinedCategories?.find(category => category.uuid === uuid) as Category
}
