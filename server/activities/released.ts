/** Tasks that waited for others, and now wait for nothing. */
import type { ListEntry } from '#contract/entries'
import { getTaskData, isDone } from '#shared/tasks/tasks'
import type { HeldList } from '../entries/held-lists'

/**
 * The entries that wait for any, or once did, so that ticking a task costs no walk through a long list. They are known
 * by the list's fields as it holds them: with another field, or read anew, it is walked once more.
 */
const waitingIn = new WeakMap<object, Set<string>>()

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
  for (const { after } of changes) if (after && waitedFor(after).length) waitingIn.get(list.elements)?.add(after.uuid)

  const isOver = (entry: ListEntry | undefined) => !entry || Boolean(entry.deprecated_at) || isDone(entry, taskData)
  const finished = new Set(
    changes.flatMap(({ before, after }) => (after && isDone(after, taskData) && !isOver(before) ? after.uuid : [])),
  )
  if (!finished.size) return []
  const waiting =
    waitingIn.get(list.elements) ??
    new Set([...list.values()].filter(entry => waitedFor(entry).length).map(({ uuid }) => uuid))
  waitingIn.set(list.elements, waiting)
  const isReleased = (entry: ListEntry) =>
    !isOver(entry) &&
    waitedFor(entry).some(uuid => finished.has(uuid)) &&
    waitedFor(entry).every(uuid => isOver(list.get(uuid)))
  const entries = [...waiting].flatMap(uuid => list.get(uuid) ?? [])
  return entries.filter(isReleased).map(entry => ({ entry, elementId: element.id }))
}
