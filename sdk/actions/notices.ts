/** What somebody is told of once the server has answered, where it made something else of their changes than they saw. */
import type { QueuedAction, StoreEvent } from '#contract/store'
import type { Data } from '../interfaces'
import type { Handlers } from './handlers'
import { findLeftAlone } from './left-alone'
import { findWrittenIntoArchive } from './written-into-archive'

/** `data`: with the server's answer. `result`: that answer, where it was one action's. */
export function findNotices(
  data: Data,
  actions: readonly QueuedAction[],
  getHandler: Handlers['get'],
  result?: unknown,
): StoreEvent[] {
  const leftAlone = findLeftAlone(data, actions, getHandler, result)
  return [
    ...(leftAlone ? [{ name: 'workerError', workerErrorType: 'CHANGED_SINCE', data: leftAlone } as const] : []),
    ...findWrittenIntoArchive(data, actions).map(
      lost => ({ name: 'workerError', workerErrorType: 'ENTRY_ARCHIVED', data: lost }) as const,
    ),
  ]
}
