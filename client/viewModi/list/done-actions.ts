/** What can be done with all finished tasks at once. */
import { type Observable, peek, type Scope } from '#client/core'
import type { ListViewContext } from '#client/lists'
import type { FilterTree } from '#contract/entries'
import { filterTermModi } from '#shared/constants/data-model/filters'
import type { FilterTerm } from '#shared/filters/filter-tree'
import type { TaskData } from '#shared/tasks/tasks'

interface DoneActionsInputs {
  context: ListViewContext
  taskData$: Observable<TaskData | null>
}

/** What tasks meet that are done; negated, all others do. */
export const termOfDone = ({ listElement, done }: TaskData, { negated = false } = {}): FilterTerm => ({
  elementId: listElement.id,
  modus: filterTermModi.EQUALS,
  negated,
  filterCategories: done?.id === undefined ? [] : [done.id],
})

export function makeDoneActions(scope: Scope, { context, taskData$ }: DoneActionsInputs) {
  const { list$, listElements$, filterTree$ } = context
  const bulk = scope.service('BulkOperationService')
  const store = scope.service('TavrikStore')

  async function readDone() {
    const list = peek(list$)
    const listElements = peek(listElements$)
    const taskData = peek(taskData$) as TaskData
    const { listElement } = taskData
    const filter: FilterTree = { AND: { TERMS: [termOfDone(taskData)], ...peek(filterTree$) } }
    const { filteredTotal } = await store.entries({ listId: list.id }).count({ filter })
    return { list, listElements, listElement, filter, count: filteredTotal }
  }

  return {
    async change() {
      const { list, listElements, listElement, filter, count } = await readDone()
      await bulk.openModalAndSetValues({
        list,
        filter,
        listEntriesFilteredTotal: count,
        availableListElementsInDialog: listElements,
        selectedListElementInDialog: listElement,
      })
    },
    async archive() {
      const { list, listElements, filter, count } = await readDone()
      await bulk.deprecateListEntriesViaFilter({
        list,
        listElements,
        filter,
        count,
        listEntryUuids: [],
        shouldDeleteAll: true,
      })
    },
  }
}
