/** Of entries that wait for each other, those that can't be a day later without the last of them being later too. */
import type { AllId } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { CriticalPath } from '#contract/lists'
import { getField, makeSchedule } from '#shared/entries/schedule'
import { readerOf } from '../accounts/people'
import { getVisibleList } from '../entries/visible-list'
import type { ReadContext } from '../rights/rights'

interface Task {
  entry: ListEntry
  start: number
  end: number
  /** Who waits for it, and how many days lie between them to spare. */
  waiting: { task: Task; spare: number }[]
  awaited: Task[]
}

/** The tasks that hang together with this one, in whichever direction. */
function groupOf(first: Task): Set<Task> {
  const group = new Set([first])
  for (const { awaited, waiting } of group)
    for (const other of [...awaited, ...waiting.map(({ task }) => task)]) group.add(other)
  return group
}

/** From the end backwards: a task has as much to spare as the tightest way from it to the end. */
function findCritical(group: ReadonlySet<Task>): Task[] {
  const end = [...group].reduce((last, task) => Math.max(last, task.end), Number.NEGATIVE_INFINITY)
  const spares = new Map<Task, number>()
  const ready = new Set([...group].filter(({ waiting }) => waiting.length === 0))
  for (const each of ready) {
    spares.set(
      each,
      each.waiting.reduce((least, { task, spare }) => Math.min(least, spare + (spares.get(task) ?? 0)), end - each.end),
    )
    for (const awaited of each.awaited) if (awaited.waiting.every(({ task }) => spares.has(task))) ready.add(awaited)
  }
  return [...ready].reverse().filter(task => spares.get(task) === 0)
}

export function findCriticalPaths(
  from: ReadContext,
  listId: number,
  fields: { dateElementAllId: AllId; dependencyElementAllId: AllId },
): CriticalPath[] {
  const { list, elements, sees } = getVisibleList(from, listId)
  const dependencies = getField(elements, fields.dependencyElementAllId, 'Dependencies')
  const { daysOf, spareDays } = makeSchedule(
    getField(elements, fields.dateElementAllId, 'Date'),
    dependencies,
    readerOf(from.caller).timezone,
  )

  const tasks = new Map<string, Task>()
  for (const entry of list.values()) {
    const days = !entry.deprecated_at && sees(entry) && daysOf(entry)
    if (days) tasks.set(entry.uuid, { entry, start: days.s, end: days.f, waiting: [], awaited: [] })
  }
  for (const task of tasks.values()) {
    task.awaited = (task.entry[`${dependencies.uuid}_references`] ?? []).flatMap(uuid => tasks.get(uuid) ?? [])
    for (const awaited of task.awaited)
      awaited.waiting.push({ task, spare: Math.max(0, spareDays(task.entry, awaited.entry)) })
  }

  const left = new Set([...tasks.values()].filter(({ awaited }) => awaited.length).sort((a, b) => a.start - b.start))
  const paths: CriticalPath[] = []
  for (const first of left) {
    const group = groupOf(first)
    for (const task of group) left.delete(task)
    paths.push(findCritical(group).map(({ entry }) => entry.uuid))
  }
  return paths
}
