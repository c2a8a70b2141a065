/** Which lists and workspaces wait, are under way, done or failed in the present run. Pages follow it. */
import type { SyncItem, SyncStatus } from '#contract/synchronization'
import type { Collaborators } from '../interfaces'
import { itemOf, keyOf, type Subject, subjectOf } from './subjects'

export interface StatusHandler {
  get(): SyncStatus
  /** The server is still to be asked about it, and will then tell of all that has happened until now. */
  isQueued(subject: Subject): boolean
  /**
   * First, or else behind those that wait already. What is under way is queued anew as soon as it ends: it may miss
   * what is new.
   */
  queue(subjects: readonly Subject[], options?: { isUrgent?: boolean }): void
  /** All that waits. From now on it counts as under way: the server's answer says nothing of what happens later. */
  take(): Subject[]
  /** There is nothing to do for it. */
  leave(subject: Subject): void
  begin(subject: Subject): void
  finish(subject: Subject, outcome: 'done' | 'failed'): void
  end(): void
}

const idle: SyncStatus = { inProgress: false, current: [], todo: [], done: [], failed: [] }
const without = (items: readonly SyncItem[], gone: readonly SyncItem[]) =>
  items.filter(item => !gone.some(({ key }) => key === item.key))

/** `onQueued` is called when something is to be done. */
export function makeStatusHandler(
  { emitEvent }: Pick<Collaborators, 'emitEvent'>,
  onQueued: () => void,
): StatusHandler {
  let status = idle
  let isTold = true
  /** The keys of what is under way, from the first question about it. */
  const taken = new Set<string>()
  const again = new Map<string, Subject>()

  function change(next: Partial<SyncStatus>): void {
    status = { ...status, ...next }
    if (!isTold) return
    isTold = false
    // Lists without news leave by the hundred at once.
    queueMicrotask(() => {
      isTold = true
      emitEvent({ name: 'syncStatusChanged', syncStatus: status })
    })
  }
  const isTaken = (subject: Subject) => taken.has(keyOf(subject))

  function queue(subjects: readonly Subject[], { isUrgent = false } = {}): void {
    if (!subjects.length) return
    for (const subject of subjects.filter(isTaken)) again.set(keyOf(subject), subject)
    const items = without(subjects.map(itemOf), status.current)
    const { todo, done, failed } = status
    change({
      todo: isUrgent ? [...items, ...without(todo, items)] : [...todo, ...without(items, todo)],
      done: without(done, items),
      failed: without(failed, items),
    })
    onQueued()
  }

  function release(subject: Subject): void {
    taken.delete(keyOf(subject))
    if (again.delete(keyOf(subject))) queue([subject], { isUrgent: true })
  }

  return {
    get: () => status,
    isQueued: subject => !isTaken(subject) && status.todo.some(({ key }) => key === keyOf(subject)),
    queue,
    take() {
      for (const { key } of status.todo) taken.add(key)
      return status.todo.map(subjectOf)
    },
    leave(subject) {
      change({ todo: without(status.todo, [itemOf(subject)]) })
      release(subject)
    },
    begin(subject) {
      const item = itemOf(subject)
      change({
        inProgress: true,
        current: [...without(status.current, [item]), item],
        todo: without(status.todo, [item]),
      })
    },
    finish(subject, outcome) {
      const item = itemOf(subject)
      const { current, todo, done, failed } = status
      const others = {
        current: without(current, [item]),
        todo: without(todo, [item]),
        done: without(done, [item]),
        failed: without(failed, [item]),
      }
      change({ ...others, [outcome]: [...others[outcome], item] })
      release(subject)
    },
    end() {
      taken.clear()
      again.clear()
      change(idle)
    },
  }
}
