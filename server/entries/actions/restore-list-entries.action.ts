import { pick } from 'es-toolkit'
import { type HeldReferences, restoreEntries } from '#shared/entries/archive'
import { TavrikError } from '#shared/errors/errors'
import { permits } from '../../rights/rights'
import { defineEntryAction, divideSelection, type Work } from '../entry-action'

/** They are values like any other that somebody sends. */
function checkReferences(work: Work, given: HeldReferences): HeldReferences {
  if (!permits(work.sight.right, 'updateListEntries')) throw new TavrikError('FORBIDDEN')
  return Object.fromEntries(
    Object.entries(given).map(([uuid, values]) => [uuid, work.answers(values, { before: work.sight.getEntry(uuid) })]),
  )
}

export default defineEntryAction(
  'RESTORE_LIST_ENTRIES',
  (work, { identifiers: { listId }, payload }) => {
    const { shouldRestoreAll = false, references } = payload
    const listEntryUuids = work.select(payload, shouldRestoreAll, entry => Boolean(entry.deprecated_at))
    restoreEntries(work.step, {
      listId,
      listEntryUuids,
      references: references && checkReferences(work, pick(references as HeldReferences, listEntryUuids)),
    })
    return work.changedHere()
  },
  { divide: divideSelection('shouldRestoreAll', entry => Boolean(entry.deprecated_at)) },
)
