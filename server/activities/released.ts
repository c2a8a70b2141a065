/** Tasks that waited for others, and now wait for nothing. */
import type { ListEntry } from '#contract/entries'
import { getTaskData, isDone } from '#shared/tasks/tasks'
import type { HeldList } from '../entries/held-lists'
import { findWaiting, noteWaiting } from '../entries/waiting'

/** Nobody reads more of them, and each is recorded before the change is answered. */
const maxReleased = 500

/** Is to be shown every change of the list's entries. */
export function findReleased(
  list: HeldList,
  resourceType: string,
  changes: readonly { before?: ListEntry; after?: ListEntry }[],
) {
  const taskData = getTaskData({ list: { resourceType }, listElements: list.elements })
  const element = taskData?.dependencyElement
  if (!element) return []
  const key = `${element.uuid}_references` as const
  const waitedFor = (entry: ListEntry | undefined) => entry?.[key] ?? []
  noteWaiting(
    list,
    key,
    changes.map(({ after }) => after),
  )

  const isOver = (entry: ListEntry | undefined) => !entry || Boolean(entry.deprecated_at) || isDone(entry, taskData)
  const finished = new Set(
    changes.flatMap(({ before, after }) => (after && isDone(after, taskData) && !isOver(before) ? after.uuid : [])),
  )
  if (!finished.size) return []
  const isReleased = (entry: ListEntry) =>
    !isOver(entry) &&
    waitedFor(entry).some(uuid => finished.has(uuid)) &&
    waitedFor(entry).every(uuid => isOver(list.get(uuid)))
  return findWaiting(list, key)
    .filter(isReleased)
    .slice(0, maxReleased)
    .map(entry => ({ entry, elementId: element.id }))
}
