/**
 * The confirmed data: what the server has, as far as this store knows. It reads its copy from the device, at the start what
 * belongs to the person and later each list once it is needed, and writes back what lists that are kept here change.
 */

import type { ResourceName } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import { TavrikError } from '#shared/errors'
import { isQuotaExceededError } from '#shared/quota-exceeded'
import type { ChangeListener, ChangeOrigin, Collaborators, InMemoryDb, RecordChange, Step } from '../interfaces'
import { type Bucket, bucketCount, EntryBuckets } from './entry-buckets'
import type { OfflineDatabase } from './offline-database'
import type { CellId, Place, Scope } from './places'
import { planWrites } from './plan-writes'
import { allPlaces, placeOf, State } from './state'
import { makeWriter } from './writer'

/** Cells that are kept on the device, and are no part of another. */
const keptPlaces = (scope: Scope | undefined) =>
  [...allPlaces()].filter(([name, place]) => place.home === name && place.kept && place.scope === scope) as [ResourceName, Place][]

export function makeInMemoryDb({ emitEvent }: Pick<Collaborators, 'emitEvent'>, database: OfflineDatabase): InMemoryDb {
  let state = State.empty
  let isSupported = false
  const listeners = new Set<ChangeListener>()
  const loading = new Map<string, Promise<void>>()
  const writer = makeWriter(database)

  const tell = (changes: readonly RecordChange[], origin: ChangeOrigin) => {
    for (const listener of listeners) {
      try {
        listener(changes, origin)
      } catch (error) {
        console.error('A listener to the data failed', error)
      }
    }
  }

  function change(write: (step: Step) => void, origin: ChangeOrigin): RecordChange[] {
    const { state: next, changes } = state.change(write)
    state = next
    if (changes.length) tell(changes, origin)
    return changes
  }

  /** A list's records are on the device only while the list is kept there. */
  const isKept = (place: Place, cell: CellId, forcePersist: boolean) =>
    isSupported && Boolean(placeOf(place.home).kept) && (forcePersist || place.scope !== 'listId' || isListAvailableOffline({ listId: cell as number }))

  async function persist(changes: readonly RecordChange[], forcePersist: boolean): Promise<void> {
    const kept = changes.filter(({ resource, identifiers }) => {
      const place = placeOf(resource)
      return isKept(place, place.cellOf(identifiers as never), forcePersist)
    })
    if (!kept.length) return
    try {
      await writer.write(planWrites(kept, state))
    } catch (error) {
      if (isQuotaExceededError(error)) emitEvent({ name: 'workerError', workerErrorType: 'QUOTA_EXCEEDED' })
      // Only these records go back, and only where nobody has written since.
      change(step => {
        for (const { resource, identifiers, before, after } of kept.toReversed())
          if (step.get(resource, identifiers as never) === after) step.set(resource, identifiers as never, (before ?? null) as never)
      }, {})
      throw error
    }
  }

  async function readCell(resource: ResourceName, { kept }: Place, cell: CellId): Promise<unknown> {
    if (kept?.as === 'value') return database.getValue(kept.key(cell))
    if (kept?.as === 'records') return database.getAll(kept.store, cell === '' ? undefined : cell)
    const buckets: (Bucket | undefined)[] = new Array(bucketCount).fill(undefined)
    for (const [key, bucket] of await database.getAllWithKeys('listEntries', cell))
      buckets[(key as number[])[1] as number] = bucket as ReadonlyMap<string, ListEntry>
    if (resource !== 'LIST_ENTRIES') throw new Error(`${resource} has no buckets`)
    return new EntryBuckets(buckets)
  }

  /** Reads all cells of one list, workspace or organization, or of the person, and lays them into memory in one step. */
  async function readCells(scope: Scope | undefined, cell: CellId): Promise<void> {
    const places = keptPlaces(scope)
    const values = await Promise.all(places.map(([resource, place]) => readCell(resource, place, cell)))
    change(
      step => {
        places.forEach(([resource], index) => {
          const value = values[index]
          if (value !== undefined && value !== null) step.set(resource, (scope ? { [scope]: cell } : {}) as never, value as never)
        })
      },
      { isFromDevice: true },
    )
  }

  async function start(): Promise<void> {
    isSupported = await database.isSupported()
    if (!isSupported) return
    await database.takeOver()
    try {
      await readCells(undefined, '')
    } catch (error) {
      console.error('The copy on this device can not be read and is begun anew', error)
      await database.reset()
      await readCells(undefined, '')
    }
  }
  const initialLoad = start()
  initialLoad.catch(() => {})

  /** Once for each, and again after a failure. */
  function once(key: string, load: () => Promise<void>): Promise<void> {
    const present = loading.get(key)
    if (present) return present
    const load$ = initialLoad.then(load)
    loading.set(key, load$)
    load$.catch(() => loading.delete(key))
    return load$
  }

  const isListAvailableOffline: InMemoryDb['isListAvailableOffline'] = ({ listId }) => {
    if (!Number.isInteger(listId)) throw new TavrikError('API_VALIDATION_FAILED', 'listId is not of type number')
    return Boolean(state.get('LIST_SYNCHRONIZATION', { listId })?.wasSynchronizedAtLeastOnce)
  }
  const ensureListStateIsLoaded = ({ listId }: { listId: number }) =>
    once(`list-${listId}`, async () => {
      if (isSupported && isListAvailableOffline({ listId })) await readCells('listId', listId)
    })
  const ensureWorkspaceStateIsLoaded = ({ workspaceId }: { workspaceId: number }) =>
    once(`workspace-${workspaceId}`, async () => {
      if (isSupported) await readCells('workspaceId', workspaceId)
    })

  return {
    initialLoad,
    getData: () => state,
    async update(write, { forcePersist = false, user } = {}) {
      await initialLoad
      await persist(change(write, { user }), forcePersist)
    },
    onChange(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    async clear({ stayLoggedIn = false } = {}) {
      const token = state.get('ACCESS_TOKEN', {})
      await writer.whenIdle()
      if (isSupported) await database.reset()
      loading.clear()
      change(step => {
        for (const [resource, place] of allPlaces()) {
          if (place.home === resource)
            for (const cell of state.cells(resource as ResourceName).keys())
              step.set(resource as ResourceName, (place.scope ? { [place.scope]: cell } : {}) as never, null)
        }
        if (stayLoggedIn && token) step.set('ACCESS_TOKEN', {}, token)
      }, {})
      if (isSupported) await writer.write([{ store: 'keyValue', key: 'access-token', value: stayLoggedIn ? token : undefined }])
    },
    isListAvailableOffline,
    isWorkspaceAvailableOffline: ({ workspaceId }) => Boolean(state.get('WORKSPACE_SYNCHRONIZATION', { workspaceId })?.wasSynchronizedAtLeastOnce),
    ensureListStateIsLoaded,
    ensureWorkspaceStateIsLoaded,
    async ensureStatesAreLoaded({ listIds = [], workspaceIds = [] }) {
      await Promise.all([
        ...listIds.map(listId => ensureListStateIsLoaded({ listId })),
        ...workspaceIds.map(workspaceId => ensureWorkspaceStateIsLoaded({ workspaceId })),
      ])
    },
    getSizeOfStorageInBytes: async () => (await navigator.storage?.estimate())?.usage ?? 0,
  }
}
