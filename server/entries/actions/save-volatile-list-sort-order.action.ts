import { chunk } from 'es-toolkit'
import { findSavedPlaces, savePlaces } from '#shared/entries/save-sort-order'
import { TavrikError } from '#shared/errors/errors'
import type { OrderBy } from '#shared/sorting/sorting-handler'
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
  return findSavedPlaces(
    { ...work.step, elements: () => elementsByUuid },
    { listId, orderBy: payload.orderBy as OrderBy },
  )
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
