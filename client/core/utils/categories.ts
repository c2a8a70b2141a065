/** New categories of a field: the columns of a board, for instance. */
import type { Category, ListElement } from '#contract/lists'
import { addCategories } from '#shared/elements/add-categories'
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
  const predefinedCategories = addCategories(listElement.elementData?.predefinedCategories ?? [], [name])
  const saved = await save({ ...listElement, elementData: { ...listElement.elementData, predefinedCategories } })
  const uuid = predefinedCategories.at(-1)?.uuid
  return saved.elementData?.predefinedCategories?.find(category => category.uuid === uuid) as Category
}
