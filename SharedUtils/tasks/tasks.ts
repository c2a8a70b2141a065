/** Tasks are the entries of a list that has a stage field, one of whose categories means done. */
import type { ListEntry } from '#contract/entries'
import type { Category, List, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '../elements/element-categories'
import { isElementStage, isEntryValueReadOnlyForElement } from '../elements/elements'
import { isListSomeKindOfTaskList } from '../lists/resource-types'

export const isCategoryTodo = ({ resourceRole }: Pick<Category, 'resourceRole'>): boolean => resourceRole === 'todo'
export const isCategoryDone = ({ resourceRole }: Pick<Category, 'resourceRole'>): boolean => resourceRole === 'done'

export interface TaskData {
  /** The stage field, and the name of its value in an entry. */
  listElement: ListElement
  listElementKey: `${string}-${string}_categories`
  todo?: Category
  done?: Category
  dependencyElement?: ListElement
}

/** The fields that can become a stage field. */
export const getPossibleTaskElements = ({ listElements }: { listElements: readonly ListElement[] }): ListElement[] =>
  listElements.filter(
    element =>
      element.elementcategory === elementcategoriesByName.Categories.id &&
      !isEntryValueReadOnlyForElement(element) &&
      (element.elementData?.predefinedCategories?.length ?? 0) >= 2,
  )

/** Null for a list without tasks. */
export function getTaskData({
  list,
  listElements,
}: {
  list: Pick<List, 'resourceType'>
  listElements: readonly ListElement[]
}): TaskData | null {
  const listElement = isListSomeKindOfTaskList(list) ? listElements.find(isElementStage) : undefined
  if (!listElement) return null
  const categories = listElement.elementData?.predefinedCategories ?? []
  return {
    listElement,
    listElementKey: `${listElement.uuid}_categories` as TaskData['listElementKey'],
    todo: categories.find(isCategoryTodo),
    done: categories.find(isCategoryDone),
    dependencyElement: listElements.find(
      ({ elementcategory }) => elementcategory === elementcategoriesByName.Dependencies.id,
    ),
  }
}

const stagesOf = (entry: object, { listElementKey }: TaskData) =>
  ((entry as Record<string, unknown>)[listElementKey] ?? []) as readonly number[]

/** Done and nothing else. A stage field without a done category leaves every task open. */
export function isDone(entry: object, taskData: TaskData): boolean {
  const stages = stagesOf(entry, taskData)
  return stages.length === 1 && isDoneFirst(entry, taskData)
}
/** Others that come after it wait for it. Nobody finishes what lies in the archive, or was moved to another list. */
export const isAwaited = (entry: Pick<ListEntry, 'deprecated_at'>, taskData: TaskData): boolean =>
  !entry.deprecated_at && !isDone(entry, taskData)
/** Whatever else it is besides. */
export const isDoneFirst = (entry: object, taskData: TaskData): boolean =>
  taskData.done?.id !== undefined && stagesOf(entry, taskData)[0] === taskData.done.id
export const isDoneAmong = (entry: object, taskData: TaskData): boolean =>
  taskData.done?.id !== undefined && stagesOf(entry, taskData).includes(taskData.done.id)

export function getTaskProgress({
  taskData,
  listEntries,
}: {
  taskData?: TaskData | null
  listEntries: readonly object[]
}) {
  if (!taskData) return { all: 0, done: 0, percentage: 0 }
  const all = listEntries.length
  const done = listEntries.filter(entry => isDone(entry, taskData)).length
  return { all, done, percentage: all && Math.round((done / all) * 100) }
}
