import { chunk } from 'es-toolkit'
import { findPlacesOf, type SavedOrder, savePlaces } from '#shared/entries/save-sort-order'
import { TavrikError } from '#shared/errors/errors'
import type { ActionCall } from '../../action'
import { permits } from '../../rights/rights'
import { defineEntryAction, listIdOf, maxEntriesPerStep, runInList, Work } from '../entry-action'
import { countsMoreThan } from '../rows'
import { changeEntries } from '../step'

const name = 'SAVE_VOLATILE_LIST_SORT_ORDER'

/** It moves every entry, so whoever does not see all of them has no say in it. */
function requireWholeList({ sight: { right } }: Work): void {
  if (!permits(right, 'getListEntries') || right.entryRestrictions) throw new TavrikError('FORBIDDEN')
}

function findPlaces(
  work: Work,
  { identifiers: { listId }, payload }: Pick<ActionCall<typeof name>, 'identifiers' | 'payload'>,
) {
  requireWholeList(work)
  const { elementsByUuid } = work.sight
  return findPlacesOf({ ...work.step, elements: () => elementsByUuid }, { listId, ...payload } as SavedOrder)
}

export default defineEntryAction(
  name,
  (work, call) => {
    savePlaces(work.step, listIdOf(call), findPlaces(work, call))
    return { isSaved: true }
  },
  {
    divide(call) {
      const listId = listIdOf(call)
      if (!countsMoreThan(call.database, maxEntriesPerStep, [listId])) return []
      const { result: places } = changeEntries(call, step => findPlaces(new Work(call, step, listId), call))
      return chunk(places, maxEntriesPerStep).map(part =>
        runInList(name, work => {
          requireWholeList(work)
          savePlaces(work.step, listId, part)
          return { isSaved: true }
        }),
      )
    },
  },
)
