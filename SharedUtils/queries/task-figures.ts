/** How many tasks are open, due or done: for the home screen of the to-do app, and for the overview of projects. */
import type { ListEntry } from '#contract/entries'
import type {
  ProjectAggregations,
  ProjectsAggregations,
  TaskBucket,
  TodosStatistics,
  Workloads,
  WorkloadsInTime,
} from '#contract/global-entries'
import type { List, ListElement } from '#contract/lists'
import { dateTimeFilterModi } from '../constants/data-model/filters'
import { dayAt, getZone } from '../dates/zones'
import { isElementAssignments, isElementDueDate, isElementStage, isElementWorkload } from '../elements/elements'
import type { FilterTerm } from '../filters/filter-tree'
import { getTaskData, isDone } from '../tasks/tasks'
import { userViewModi } from '../views/view-types'
import { compileListFilter, findEntries, type ReadableList } from './readable-list'

export interface ListWithRecord {
  list: ReadableList
  record: Pick<List, 'resourceType'>
}
type Test = (entry: ListEntry) => boolean

/** Days are counted from today, where the reader lives. A field that the list lacks is met by no entry. */
function makeTests(
  list: ReadableList,
  now: number,
  due: ListElement | undefined,
  assignments: ListElement | undefined,
) {
  const zone = getZone(list.currentUser?.timezone)
  const startOf = (days: number) => zone.startOf(dayAt(zone.wallClock(now)) + days)
  const meets = (term: FilterTerm): Test => compileListFilter(list, { AND: { TERMS: [term] } })
  const never: Test = () => false
  return {
    isDue: (firstDay: number | null, lastDay: number) =>
      due
        ? meets({
            elementId: due.id,
            dateType: dateTimeFilterModi.CUSTOM,
            dateFrom: firstDay === null ? null : startOf(firstDay),
            dateTo: startOf(lastDay + 1) - 1,
          })
        : never,
    isMine: assignments ? meets({ elementId: assignments.id, modus: 'containsCurrentUser' }) : never,
    makeHasTags: () => meets({ type: 'userTags', modus: 'isEmpty', negated: true }),
  }
}

const emptyBucket = (): TaskBucket => ({ total: 0, open: 0, overdue: 0 })

/** `admitted`: the lists that the person's view of a type draws from, where it does not draw from all. */
export function countTodos(
  lists: readonly ListWithRecord[],
  admitted: ReadonlyMap<number, ReadonlySet<unknown>>,
  now: number,
): TodosStatistics {
  const statistics: TodosStatistics = { byListId: {}, byViewType: {} }
  for (const { list, record } of lists) {
    const taskData = getTaskData({ list: record, listElements: list.elements })
    const due = list.elements.find(isElementDueDate)
    const assignments = list.elements.find(isElementAssignments)
    if (!taskData)
      console.warn('globalEntriesLoader.loadStatisticsForTodosApp: Unexpected lack of task data.', list.listId)
    if (!taskData || !due || !assignments) continue
    const { isDue, isMine, makeHasTags } = makeTests(list, now, due, assignments)
    const all = findEntries(list).slice()
    const open = all.filter(entry => !isDone(entry, taskData))
    const isOverdue = isDue(null, -1)
    const countOpen = (entries: ListEntry[]) => ({
      total: entries.length,
      open: entries.length,
      overdue: entries.filter(isOverdue).length,
    })
    const whole = { ...countOpen(open), total: all.length }
    const buckets: Record<number, TaskBucket> = {
      [userViewModi.USER_ALL]: whole,
      [userViewModi.USER_DONE]: { ...emptyBucket(), total: all.length - open.length },
      [userViewModi.USER_AGENDA]: countOpen(open.filter(isDue(null, 6))),
      [userViewModi.USER_TODAY]: countOpen(open.filter(isDue(null, 0))),
      [userViewModi.USER_ASSIGNMENTS]: countOpen(open.filter(isMine)),
      [userViewModi.USER_TAGS]: countOpen(open.filter(makeHasTags())),
    }
    statistics.byListId[list.listId] = whole
    for (const type of Object.values(userViewModi)) {
      if (admitted.get(type)?.has(list.listId) === false) continue
      const before = statistics.byViewType[type] ?? emptyBucket()
      const own = buckets[type] ?? emptyBucket()
      statistics.byViewType[type] = {
        total: before.total + own.total,
        open: before.open + own.open,
        overdue: before.overdue + own.overdue,
      }
    }
  }
  return statistics
}

const noWorkloads = (): Workloads => ({ total: 0, totalWorkload: 0, totalDone: 0, totalWorkloadDone: 0 })
const noWorkloadsInTime = (): WorkloadsInTime => ({ ...noWorkloads(), today: noWorkloads(), week: noWorkloads() })

function addTask(workloads: Workloads, workload: number, isTaskDone: boolean): void {
  workloads.total++
  workloads.totalWorkload += workload
  if (!isTaskDone) return
  workloads.totalDone++
  workloads.totalWorkloadDone += workload
}

/** What is overdue and still open is due today, too. */
export function countProjects(
  lists: readonly ListWithRecord[],
  defaultWorkload: number,
  now: number,
): ProjectsAggregations {
  const all: ProjectsAggregations = { ...noWorkloadsInTime(), assignedToMe: noWorkloadsInTime(), byListId: {} }
  for (const { list, record } of lists) {
    const { elements } = list
    const taskData = getTaskData({ list: record, listElements: elements })
    if (!taskData) continue
    const stage = elements.findLast(isElementStage) as ListElement
    const workloadField = elements.findLast(isElementWorkload)
    const { isDue, isMine } = makeTests(
      list,
      now,
      elements.findLast(isElementDueDate),
      elements.findLast(isElementAssignments),
    )
    const isOverdue = isDue(null, -1)
    const isDueToday = isDue(0, 0)
    const isDueThisWeek = isDue(0, 6)
    const own: ProjectAggregations = { total: 0, totalWorkload: 0, totalPerCategory: {}, totalWorkloadPerCategory: {} }
    all.byListId[list.listId] = own

    for (const entry of findEntries(list).slice()) {
      const workload = (workloadField && entry[`${workloadField.uuid}_number`]) ?? defaultWorkload
      own.total++
      own.totalWorkload += workload
      const stages = entry[`${stage.uuid}_categories`]
      for (const id of stages?.length ? stages : [-1]) {
        own.totalPerCategory[id] = (own.totalPerCategory[id] ?? 0) + 1
        own.totalWorkloadPerCategory[id] = (own.totalWorkloadPerCategory[id] ?? 0) + workload
      }
      const isTaskDone = isDone(entry, taskData)
      const isLate = !isTaskDone && isOverdue(entry)
      for (const workloads of isMine(entry) ? [all, all.assignedToMe] : [all]) {
        addTask(workloads, workload, isTaskDone)
        if (isLate || isDueThisWeek(entry)) addTask(workloads.week, workload, isTaskDone)
        if (isLate || isDueToday(entry)) addTask(workloads.today, workload, isTaskDone)
      }
    }
  }
  return all
}
