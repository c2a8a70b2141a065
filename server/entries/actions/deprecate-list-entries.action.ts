import { partition } from 'es-toolkit'
import { baseOf } from '#contract/base'
import { archiveEntries } from '#shared/entries/archive'
import { findEntries, readRules, uuidsOf } from '#shared/entries/rules'
import { getAllChildrenOfListEntry } from '#shared/entries/tree'
import { noteLeftAlone } from '#shared/utils/left-alone'
import type { ActionCall } from '../../action'
import { defineEntryAction, divideSelection, type Work } from '../entry-action'
import { isWorkedOn } from '../worked-on'

/**
 * Whoever takes back what they have made or restored doesn't take others' work along, in the entries or below them. Nor who
 * archives all that is done, while somebody opens one of these again. Those that stay are written as they are, so that the
 * answer names them.
 */
function leaveWorkOfOthers({ step }: Work, call: ActionCall<'DEPRECATE_LIST_ENTRIES'>, uuids: readonly string[]) {
  const { database, caller, identifiers, payload } = call
  const { tree } = readRules(step, identifiers.listId)
  const about = { since: baseOf(payload).until, except: caller.user?.id }
  const entries = findEntries(step, identifiers.listId, uuids)
  const [left, others] = partition(entries, entry =>
    [entry, ...(tree ? getAllChildrenOfListEntry(step, tree, entry) : [])].some(each =>
      isWorkedOn(database, each, about),
    ),
  )
  for (const entry of left) noteLeftAlone(step.put(entry))
  return uuidsOf(others)
}

export default defineEntryAction(
  'DEPRECATE_LIST_ENTRIES',
  (work, call) => {
    const { payload } = call
    const { listId } = call.identifiers
    const { shouldDeleteAll = false, removeEntriesFromReferences } = payload
    const selected = work.select(payload, shouldDeleteAll, entry => !entry.deprecated_at)
    const { undoes, until } = baseOf(payload)
    const listEntryUuids = undoes || until ? leaveWorkOfOthers(work, call, selected) : selected
    archiveEntries(work.step, { listId, listEntryUuids, removeEntriesFromReferences })
    return work.changedHere()
  },
  { divide: divideSelection('shouldDeleteAll', entry => !entry.deprecated_at) },
)
