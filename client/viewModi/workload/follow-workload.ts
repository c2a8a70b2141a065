/** Keeps the statistics up while entries change: each change costs as much as the tasks that it concerns. */
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { getDaysOfEntry } from '#shared/dates/entry-dates'
import { findChanges } from '#shared/sorting/entry-changes'
import { isDone, type TaskData } from '#shared/tasks/tasks'
import { type DaysOff, makeWorkloadStatistics, type WorkloadStatistics, type WorkloadTask } from './statistics'

interface WorkloadSources {
  entries$: Observable<readonly ListEntry[]>
  /** A new function makes all tasks be read anew. Null: the entry doesn't count. */
  readTask$: Observable<(entry: ListEntry) => WorkloadTask | null>
  daysOff$: Observable<DaysOff>
}

/** The same statistics, set again, after each change. */
export function followWorkload(
  scope: Scope,
  { entries$, readTask$, daysOff$ }: WorkloadSources,
): Observable<WorkloadStatistics> {
  const statistics$ = ObservableValue(makeWorkloadStatistics(peek(daysOff$)))
  let counted: readonly ListEntry[] = []
  let tasks = new Map<string, WorkloadTask>()
  let known: { readTask?: unknown; daysOff?: unknown } = {}

  const follow = (
    entries: readonly ListEntry[],
    readTask: (entry: ListEntry) => WorkloadTask | null,
    daysOff: DaysOff,
  ) => {
    const isSame = known.readTask === readTask && known.daysOff === daysOff
    const changes = isSame ? findChanges(counted, entries) : null
    const statistics = changes ? peek(statistics$) : makeWorkloadStatistics(daysOff)
    if (!changes) tasks = new Map()
    for (const { uuid } of changes?.removed ?? []) {
      const task = tasks.get(uuid)
      if (task) statistics.remove(task)
      tasks.delete(uuid)
    }
    for (const entry of changes?.added ?? entries) {
      const task = readTask(entry)
      if (!task) continue
      statistics.add(task)
      tasks.set(entry.uuid, task)
    }
    counted = entries
    known = { readTask, daysOff }
    statistics$.setValue(statistics)
  }
  scope.own(ObservableValue.stream([entries$, readTask$, daysOff$], follow))
  return statistics$.readOnly()
}

interface TaskFields {
  date: Pick<ListElement, 'uuid'>
  persons: Pick<ListElement, 'uuid'>
  /** Hours. Without such a field tasks have none. */
  workload: Pick<ListElement, 'uuid'> | null | undefined
  taskData: TaskData | null
  timezone: string | null | undefined
}
export function readWorkloadTask(
  entry: ListEntry,
  { date, persons, workload, taskData, timezone }: TaskFields,
): WorkloadTask {
  const hours = workload ? Number(entry[`${workload.uuid}_number`]) : 0
  return {
    uuid: entry.uuid,
    days: getDaysOfEntry({ listEntry: entry, listElement: date, timezone }),
    hours: Number.isFinite(hours) ? Math.max(hours, 0) : 0,
    userIds: entry[`${persons.uuid}_persons`] ?? [],
    isDone: taskData !== null && isDone(entry, taskData),
  }
}
