import { sumBy } from 'es-toolkit'
import type { Observable, Scope } from '#client/core'
import type { VirtualElement } from '#client/personal-views'
import { type Load, mapResult, type PartialResult } from '#client/ui'
import type { FilterTree } from '#contract/entries'
import type { GroupSource } from '#contract/entry-groups'
import type { List } from '#contract/lists'
import { isElementDueDate } from '#shared/elements/elements'
import { getTaskData } from '#shared/tasks/tasks'
import type { Dashboard } from '../framework/widgets'
import { followGroups, type SourceGroups } from '../reading/follow-groups'
import { readLists, readWidgetFilter } from '../reading/widget-filter'

export interface TaskFigures {
  total: number
  done: number
}

/** The number of tasks, or their hours, and how much of that is done. Without a field for hours there are none. */
export function countTasks(
  scope: Scope,
  dashboard: Dashboard,
  lists$: Observable<readonly List[]>,
  question$: Observable<{ filter: FilterTree | null; isWorkload: boolean }>,
): { counted: Load<PartialResult<SourceGroups>>; figures$: Observable<TaskFigures | undefined> } {
  const { concretizeVirtualElement } = scope.service('VirtualElementsService')
  const workload$ = scope.ComputedObservableValue((): VirtualElement | undefined =>
    question$.getValue().isWorkload
      ? dashboard.virtualElements$.getValue()?.find(({ resourceRole }) => resourceRole === 'workload')
      : undefined,
  )
  const counted = followGroups(
    scope,
    scope.ComputedObservableValue((): PartialResult<readonly GroupSource[]> | null => {
      const lists = readLists(dashboard, lists$.getValue())
      if (!lists || !dashboard.virtualElements$.getValue()) return null
      const filterFor = readWidgetFilter(scope, dashboard, question$.getValue().filter)
      const virtualElement = workload$.getValue()
      return mapResult(lists, lists =>
        lists.map(({ list, listId, elements }) => ({
          listId,
          filter: filterFor(list, elements),
          groupBy: [
            {
              by: 'taskStatus',
              dateElementId: elements.find(isElementDueDate)?.id ?? null,
              stageElementId: getTaskData({ list, listElements: elements })?.listElement.id ?? null,
            },
          ],
          sumOf: (virtualElement && concretizeVirtualElement({ listElements: elements, virtualElement })?.id) ?? null,
        })),
      )
    }),
  )
  /** They stay until the next answer is there. Before the first one nothing is known, which is no zero. */
  let shown: TaskFigures | undefined
  const figures$ = scope.ComputedObservableValue(() => {
    const answer = counted.answer$.getValue()
    const measure = question$.getValue().isWorkload ? 'sum' : 'count'
    if (!answer) return shown
    const groups = Object.values(answer.groups).flat()
    const add = (some: typeof groups) => Math.round(sumBy(some, group => group[measure]) * 100) / 100
    shown = { total: add(groups), done: add(groups.filter(({ keys }) => keys[0] === 'completed')) }
    return shown
  })
  return { counted, figures$ }
}
