import type { ListEntry } from '#contract/entries'
import type { EntryStep } from '#shared/entries/data'
import { getReferenceInList, hasSameCopy, referenceKeysOf, withReferences } from '#shared/entries/references'
import { findEntry, readRules } from '#shared/entries/rules'

/**
 * Entries that wait for another hold a short copy of it, which tells whether it is done. The server writes these anew,
 * and until it does nobody without a connection could go on with the next task.
 */
export function freeWaiting(step: EntryStep, { listId, uuid }: Pick<ListEntry, 'listId' | 'uuid'>, change: () => void) {
  const before = findEntry(step, listId, uuid)
  change()
  const after = findEntry(step, listId, uuid)
  const { dependencies, taskData } = readRules(step, listId)
  // A new title can wait for the server: looking through a long list with each would make typing slow.
  if (
    !dependencies ||
    !before ||
    !after ||
    hasSameCopy({ ...before, displayString: after.displayString }, after, taskData)
  )
    return
  const keys = referenceKeysOf(dependencies)
  const copy = getReferenceInList(after, taskData)
  for (const entry of [...(step.entries(listId)?.values() ?? [])])
    if (entry[keys.references]?.includes(uuid)) step.put({ ...entry, ...withReferences(entry, keys, [copy]) })
}
