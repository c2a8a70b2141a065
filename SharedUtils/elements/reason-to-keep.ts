import type { List, ListElement } from '#contract/lists'
import { getTaskData } from '../tasks/tasks'
import { elementcategoriesById } from './element-categories'

/**
 * Why a list can't do without a field; the first reason that applies. Without its primary field the entries have no
 * titles, and without its stage field a task list does not know what is done.
 */
export function reasonToKeepElement({
  list,
  element,
}: {
  list: Pick<List, 'resourceType'>
  element: ListElement
}): 'primary' | 'static' | 'stage' | undefined {
  if (element.isPrimary) return 'primary'
  if (elementcategoriesById[element.elementcategory]?.isStatic) return 'static'
  return getTaskData({ list, listElements: [element] }) ? 'stage' : undefined
}
