/** What of a list goes into a mail or onto paper, and in which order. Reads no store and no screen. */
import type { List, ListElement } from '#contract/lists'
import { filterTermModi } from '#shared/constants/data-model/filters'
import {
  isElementAssignments,
  isElementDueDate,
  isElementFiles,
  isElementNotes,
  isElementTitle,
} from '#shared/elements/elements'
import type { FilterTree } from '#shared/filters/filter-tree'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import { isListSomeKindOfTaskList } from '#shared/lists/resource-types'
import { getTaskData } from '#shared/tasks/tasks'
import { viewTypes } from '#shared/views/view-types'

interface Order {
  column?: string
  direction: string
}
export interface ExportSelection {
  filterTree?: FilterTree | null
  orderBy?: readonly Order[] | null
}
interface WithFields {
  list: Pick<List, 'resourceType'>
  listElements: readonly ListElement[]
}
export interface ShownView {
  type: number
  settings?: { filter?: FilterTree | null; orderBy?: readonly Order[] | null; doneTasksAreVisible?: boolean } | null
}

/** Nothing for a list that does not know what is done. */
function withoutDone(withFields: WithFields, baseTree?: FilterTree): FilterTree | undefined {
  const tasks = getTaskData(withFields)
  const elementId = tasks?.listElement.id
  const doneId = tasks?.done?.id
  if (elementId === undefined || doneId === undefined) return undefined
  const { term, filterTree } = makeFilterTreeBuilder(withFields)
  return filterTree({
    terms: [term({ elementId, modus: filterTermModi.EQUALS, negated: true, value: [doneId] })],
    baseTree,
  })
}

/** As people see it in this view. A list of tasks shows the open ones first. */
export function selectionOfView({ type, settings }: ShownView, withFields: WithFields): ExportSelection {
  const { filter = null, orderBy = null, doneTasksAreVisible } = settings ?? {}
  if (type !== viewTypes.LIST || !isListSomeKindOfTaskList(withFields.list)) return { filterTree: filter, orderBy }
  return {
    filterTree: (doneTasksAreVisible === false && withoutDone(withFields, filter ?? undefined)) || filter,
    orderBy: [{ column: 'taskIsDone', direction: 'asc' }, ...(orderBy ?? [{ column: 'sortOrder', direction: 'asc' }])],
  }
}

const isIncluded = (element: ListElement) =>
  [isElementTitle, isElementNotes, isElementDueDate, isElementAssignments, isElementFiles].some(is => is(element))

export const simpleExportOf = ({ filterTree, orderBy }: ExportSelection, withFields: WithFields) => ({
  filter: filterTree ?? withoutDone(withFields),
  includedElementIds: withFields.listElements.filter(isIncluded).map(({ id }) => id),
  orderBy: [...(orderBy ?? [{ column: 'sortOrder', direction: 'ASC' }])],
  includeChecklists: true,
})
