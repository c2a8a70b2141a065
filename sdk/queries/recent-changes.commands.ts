/** Catches up on a list that is shown but not kept on this device. */
import { uniqBy } from 'es-toolkit'
import type { Delta } from '#contract/entry-queries'
import type { ChangedRecords } from '#contract/store'
import { takeActivities } from '../activities/take'
import { defineCommands } from '../interfaces'
import { takeElements, takeReadEntries } from '../storage/merge'
import { watchReadScope } from '../sync/subjects'

/** The server's time is known to the second only, and an answer is a while on its way. */
const margin = 2000

const collections = { LIST_ENTRY: 'LIST_ENTRIES', LIST_ELEMENT: 'LIST_ELEMENTS', LIST_ACTIVITY: 'ACTIVITIES' } as const

const join = <T extends { uuid: string }>(delta: Delta<T> | null): T[] =>
  uniqBy([...(delta?.created ?? []), ...(delta?.updated ?? []), ...(delta?.deprecated ?? [])], ({ uuid }) => uuid)

export default defineCommands(({ inMemoryDb, optimisticState, tavrikFetch, emitEvent }) => {
  /**
   * The last question about each list. Several windows ask, and an older answer must not bring back what a newer one
   * took away.
   */
  const turns = new Map<number, Promise<unknown>>()

  async function catchUp(listId: number, fromDate: string): Promise<null> {
    await inMemoryDb.ensureListStateIsLoaded({ listId })
    const heldElements = inMemoryDb.getData().get('LIST_ELEMENTS', { listId })
    const hasLeft = watchReadScope(inMemoryDb)
    const since = Date.parse(fromDate) + tavrikFetch.serverTime().getTime() - Date.now() - margin
    const { listEntriesDelta, listElementsDelta, listActivitiesDelta } = await tavrikFetch(
      'GET lists/:listId/recently-changed-resources',
      {
        listId,
        fromDate: new Date(since).toISOString(),
      },
    )
    if (hasLeft(listId)) return null
    const before = optimisticState.getData()
    const wasOvertaken = inMemoryDb.isListAvailableOffline({ listId })
    const elements = join(listElementsDelta)
    const deleted = listEntriesDelta?.deleted ?? []
    const tell = (resource: keyof typeof collections, changes: ChangedRecords) =>
      emitEvent({ name: 'resourceChanged', resource: collections[resource], identifiers: { listId }, changes })

    /**
     * The merge tells only what differs from what was held. But memory takes in silently whatever any page reads, so
     * the rest may be news too.
     */
    function tellTheRest(resource: keyof typeof collections, delta: Delta<{ uuid: string }> | null) {
      const changes = { added: [], changed: [], removed: [] } as Record<'added' | 'changed' | 'removed', object[]>
      for (const record of join(delta)) {
        const [held, now] = [before, optimisticState.getData()].map(data =>
          data.get(resource, { listId, uuid: record.uuid }),
        )
        if (!held)
          changes[
            delta?.created?.includes(record) ? 'added' : delta?.updated?.includes(record) ? 'changed' : 'removed'
          ].push(now ?? record)
        else if (held === now) changes[held.deprecated_at ? 'removed' : 'changed'].push(held)
      }
      for (const [kind, records] of Object.entries(changes)) if (records.length) tell(resource, { [kind]: records })
    }

    await inMemoryDb.update(step => {
      // Some fields alone would pass for all of them, and those that have come meanwhile may be newer.
      if (heldElements && elements.length && step.get('LIST_ELEMENTS', { listId }) === heldElements) {
        const all = uniqBy([...elements, ...Object.values(heldElements)], ({ uuid }) => uuid)
        takeElements(
          step,
          listId,
          all.filter(({ deprecated_at }) => !deprecated_at),
        )
      }
      takeReadEntries(step, listId, join(listEntriesDelta))
      takeActivities(step, { listId }, join(listActivitiesDelta))
      for (const { uuid } of deleted) step.set('LIST_ENTRY', { listId, uuid }, null)
    })
    // Pages have loaded the copy by now, and it tells them what is new.
    if (wasOvertaken) return null
    tellTheRest('LIST_ELEMENT', listElementsDelta)
    tellTheRest('LIST_ENTRY', listEntriesDelta)
    tellTheRest('LIST_ACTIVITY', listActivitiesDelta)
    // They may stand in an answer that is still on its way.
    const unknown = deleted.filter(({ uuid }) => !before.get('LIST_ENTRY', { listId, uuid }))
    if (unknown.length) tell('LIST_ENTRY', { deleted: unknown })
    if (!listEntriesDelta) tell('LIST_ENTRY', { reloadNeeded: true })
    return null
  }

  return {
    updateRecentlyChangedResourcesOfList({ listId, fromDate }) {
      const run = () => catchUp(listId, fromDate)
      const turn = turns.get(listId)?.then(run, run) ?? run()
      turns.set(listId, turn)
      return turn
    },
  }
})
