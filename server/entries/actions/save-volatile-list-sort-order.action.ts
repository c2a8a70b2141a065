import { chunk } from 'es-toolkit'
import { findPlacesOf, type SavedOrder, savePlaces } from '#shared/entries/save-sort-order'
import type { ActionCall } from '../../action'
import { defineEntryAction, listIdOf, maxEntriesPerStep, requireAction, runInList, Work } from '../entry-action'
import { countsMoreThan } from '../rows'
import { changeEntries } from '../step'

const name = 'SAVE_VOLATILE_LIST_SORT_ORDER'

function findPlaces(
  work: Work,
  { identifiers: { listId }, payload }: Pick<ActionCall<typeof name>, 'identifiers' | 'payload'>,
) {
  requireAction(work, name)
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
      if (call.payload.places || !countsMoreThan(call.database, maxEntriesPerStep, [listId])) return []
      const { result: places } = changeEntries(call, step => findPlaces(new Work(call, step, listId), call))
      return chunk(places, maxEntriesPerStep).map(part =>
        runInList(name, work => {
          savePlaces(work.step, listId, part)
          return { isSaved: true }
        }),
      )
    },
  },
)
