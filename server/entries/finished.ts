import type { ListEntry } from '#contract/entries'
import { getTaskData, isDone } from '#shared/tasks/tasks'
import { findRecord } from '../lists/records'
import type { Database } from '../runtime'
import { heldLists } from './held-lists'

/** Nobody has to be called to a task that is done. */
export function isFinished(database: Database, entry: ListEntry): boolean {
  const list = findRecord(database, 'lists', entry.listId)
  const taskData = list && getTaskData({ list, listElements: heldLists(database).open(entry.listId).elements })
  return Boolean(taskData && isDone(entry, taskData))
}
