/** Catches up on a list that is shown but not kept on this device. */
import { uniqBy } from 'es-toolkit'
import type { Delta } from '#contract/entry-queries'
import { defineCommands } from '../interfaces'
import { takeElements, takeEntries } from '../storage/merge'

/** The server's time is known to the second only, and an answer is a while on its way. */
const margin = 2000

const join = <T extends { uuid: string }>(delta: Delta<T> | null): T[] =>
  uniqBy([...(delta?.created ?? []), ...(delta?.updated ?? []), ...(delta?.deprecated ?? [])], ({ uuid }) => uuid)

export default defineCommands(({ inMemoryDb, optimisticState, tavrikFetch, emitEvent }) => ({
  async updateRecentlyChangedResourcesOfList({ listId, fromDate }) {
    const since = Date.parse(fromDate) + tavrikFetch.serverTime().getTime() - Date.now() - margin
    const { listEntriesDelta, listElementsDelta } = await tavrikFetch('GET lists/:listId/recently-changed-resources', {
      listId,
      fromDate: new Date(since).toISOString(),
    })
    await inMemoryDb.ensureListStateIsLoaded({ listId })
    const before = optimisticState.getData()
    const heldElements = inMemoryDb.getData().get('LIST_ELEMENTS', { listId })
    const elements = join(listElementsDelta)
    const isWritten = inMemoryDb.update(step => {
      // Some fields alone would pass for all of them.
      if (heldElements && elements.length) {
        const all = uniqBy([...elements, ...Object.values(heldElements)], ({ uuid }) => uuid)
        takeElements(
          step,
          listId,
          all.filter(({ deprecated_at }) => !deprecated_at),
        )
      }
      takeEntries(step, listId, join(listEntriesDelta))
      for (const { uuid } of listEntriesDelta?.deleted ?? []) step.set('LIST_ENTRY', { listId, uuid }, null)
    })

    /** What memory did not hold passes there for something that was merely read. Here it is news. */
    function tellUnheld<T extends { uuid: string }>(resource: 'LIST_ENTRIES' | 'LIST_ELEMENTS', delta: Delta<T> | null, isHeld: (uuid: string) => unknown) {
      for (const [kind, records] of Object.entries({ added: delta?.created, changed: delta?.updated, removed: delta?.deprecated })) {
        const unheld = records?.filter(({ uuid }) => !isHeld(uuid))
        if (unheld?.length) emitEvent({ name: 'resourceChanged', resource, identifiers: { listId }, changes: { [kind]: unheld } })
      }
    }
    tellUnheld('LIST_ELEMENTS', listElementsDelta, uuid => before.get('LIST_ELEMENT', { listId, uuid }))
    tellUnheld('LIST_ENTRIES', listEntriesDelta, uuid => before.get('LIST_ENTRY', { listId, uuid }))
    if (!listEntriesDelta) emitEvent({ name: 'resourceChanged', resource: 'LIST_ENTRIES', identifiers: { listId }, changes: { reloadNeeded: true } })
    await isWritten
    return null
  },
}))
