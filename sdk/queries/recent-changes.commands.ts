/** Catches up on a list that is shown but not kept on this device. */
import { uniqBy } from 'es-toolkit'
import type { Delta } from '#contract/entry-queries'
import { takeActivities } from '../activities/take'
import { defineCommands } from '../interfaces'
import { takeElements, takeEntries } from '../storage/merge'

/** The server's time is known to the second only, and an answer is a while on its way. */
const margin = 2000

const collections = { LIST_ENTRY: 'LIST_ENTRIES', LIST_ELEMENT: 'LIST_ELEMENTS', LIST_ACTIVITY: 'ACTIVITIES' } as const

const join = <T extends { uuid: string }>(delta: Delta<T> | null): T[] =>
  uniqBy([...(delta?.created ?? []), ...(delta?.updated ?? []), ...(delta?.deprecated ?? [])], ({ uuid }) => uuid)

export default defineCommands(({ inMemoryDb, optimisticState, tavrikFetch, emitEvent }) => ({
  async updateRecentlyChangedResourcesOfList({ listId, fromDate }) {
    const since = Date.parse(fromDate) + tavrikFetch.serverTime().getTime() - Date.now() - margin
    const { listEntriesDelta, listElementsDelta, listActivitiesDelta } = await tavrikFetch('GET lists/:listId/recently-changed-resources', {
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
      takeActivities(step, { listId }, join(listActivitiesDelta))
      for (const { uuid } of listEntriesDelta?.deleted ?? []) step.set('LIST_ENTRY', { listId, uuid }, null)
    })

    /** The merge tells only what differs from what was held. But memory takes in silently whatever any page reads, so the rest may be news too. */
    function tellTheRest(resource: keyof typeof collections, delta: Delta<{ uuid: string }> | null) {
      const changes = { added: [], changed: [], removed: [] } as Record<'added' | 'changed' | 'removed', object[]>
      for (const record of join(delta)) {
        const [held, now] = [before, optimisticState.getData()].map(data => data.get(resource, { listId, uuid: record.uuid }))
        if (!held) changes[delta?.created?.includes(record) ? 'added' : delta?.updated?.includes(record) ? 'changed' : 'removed'].push(now ?? record)
        else if (held === now) changes[held.deprecated_at ? 'removed' : 'changed'].push(held)
      }
      for (const [kind, records] of Object.entries(changes))
        if (records.length) emitEvent({ name: 'resourceChanged', resource: collections[resource], identifiers: { listId }, changes: { [kind]: records } })
    }
    tellTheRest('LIST_ELEMENT', listElementsDelta)
    tellTheRest('LIST_ENTRY', listEntriesDelta)
    tellTheRest('LIST_ACTIVITY', listActivitiesDelta)
    if (!listEntriesDelta) emitEvent({ name: 'resourceChanged', resource: 'LIST_ENTRIES', identifiers: { listId }, changes: { reloadNeeded: true } })
    await isWritten
    return null
  },
}))
