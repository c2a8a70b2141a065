import type { ListEntry } from '#contract/entries'
import { changeValuesOfEntries } from '#shared/entries/bulk'
import { pickFieldValues } from '#shared/entries/values'
import { TavrikError } from '#shared/errors/errors'
import { defineEntryAction, divideSelection, type SelectionPayload } from '../entry-action'

/**
 * Live ones, and those that were when the user named them: as with a change of one, it is saved in the archived entry. Who
 * says until when they knew the list names no others.
 */
const isMeant = ({ deprecated_at }: ListEntry, { selectAll, filter, knownUntil }: SelectionPayload): boolean =>
  !deprecated_at || (!selectAll && !filter && knownUntil !== undefined)

export default defineEntryAction(
  'BULK_ACTION_LIST_ENTRIES',
  (work, { identifiers: { listId }, payload }) => {
    const {
      listElementId,
      bulkAction,
      value,
      replaceWith,
      selectAll = false,
      returnLimit = 100,
      keepsSubtasks,
      seen,
    } = payload
    const element = work.sight.elements.find(({ id }) => id === listElementId)
    if (!element) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
    const listEntryUuids = work.select(payload, selectAll, entry => isMeant(entry, payload))
    const changed = changeValuesOfEntries(work.step, {
      listId,
      listEntryUuids,
      listElementId,
      bulkAction,
      value,
      replaceWith,
      keepsSubtasks,
      seen,
    })
    // What came from outside was joined with what was there, so it is looked at now.
    for (const entry of changed) work.values(pickFieldValues([element], entry))
    return changed.slice(0, returnLimit).map(({ uuid }) => work.show(uuid))
  },
  { divide: divideSelection('selectAll', isMeant) },
)
