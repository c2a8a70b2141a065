/**
 * The confirmed data: what the server has, as far as this store knows. It reads its copy from the device, at the start
 * what belongs to the person and later each list once it is needed, and writes back what lists that are kept here
 * change.
 *
 * Always true: of a list that is kept here, memory has what the device has, or nothing, as long as nobody needed it.
 */

import type { ResourceName } from '#contract/define'
import type { ListSynchronization } from '#contract/synchronization'
import { TavrikError } from '#shared/errors/errors'
import { isQuotaExceededError } from '#shared/errors/quota-exceeded'
import type { ChangeListener, ChangeOrigin, Collaborators, DataStep, InMemoryDb, RecordChange } from '../interfaces'
import { type ArrivedPages, makeArrivedPages } from './arrived-pages'
import { keptPlaces, readCells, type Uuids } from './device'
import type { DatabaseWrite, OfflineDatabase } from './offline-database'
import { planWrites } from './plan-writes'
import { allPlaces, placeOf, State } from './state'
import { makeTurns } from './turns'
import { makeWriter } from './writer'

type Owner = { listId: number } | { workspaceId: number }
type ChangedRecord = Pick<RecordChange, 'resource' | 'identifiers'>

declare module '../interfaces' {
  /** What the synchronisation of lists needs besides. */
  interface InMemoryDb {
    /** Another one after each `clear`: what was begun before that builds on data that is gone. */
    getGeneration(): number
    /** False where the browser keeps nothing. Settled after the initial load. */
    isIndexedDBSupported(): boolean
    /**
     * Lays in what the server sent of a list or workspace that is kept here. A list that nobody needed so far is
     * changed on the device alone; of its entries the step has those that `uuids` names. Whatever `write` sets goes to
     * the device, also what memory has already: where the disk was full, it may be ahead.
     */
    updateCopy(owner: Owner, uuids: Uuids, write: (step: DataStep) => void): Promise<void>
    /** Forgets all records of a list or workspace but these kinds, in one with what `write` does. */
    clearRecordsOf(owner: Owner, staying: readonly ResourceName[], write: (step: DataStep) => void): Promise<void>
    arrivedPages: ArrivedPages
    /** The lists that somebody has needed so far, kept here or not. */
    getNeededListIds(): number[]
    /** For what is read without its list, and for what memory does not hold at all. */
    device: Pick<OfflineDatabase, 'get' | 'getValue' | 'getAll' | 'walkBack' | 'write' | 'close'>
  }
}

/** So many lists are read at a time: hundreds at once would keep all other questions waiting. */
const maxReads = 10
/** Whoever needs more than these looks through everything, and lets others go first. */
const maxUrgent = 20

/** A deactivated one says that the list is not wanted here. */
const isActive = (synchronization: unknown) =>
  Boolean(synchronization && !(synchronization as ListSynchronization).deactivated_at)

const keptOfEveryList = keptPlaces('listId').filter(([resource]) => resource === 'LAST_USED_VIEW_UUID_PER_LIST')

/** The same step, which notes what is set. */
export const noting = (step: DataStep, set: ChangedRecord[]): DataStep => ({
  get: (resource, identifiers) => step.get(resource, identifiers),
  set(resource, identifiers, value) {
    set.push({ resource, identifiers })
    step.set(resource, identifiers, value)
  },
})

export function makeInMemoryDb({ emitEvent }: Pick<Collaborators, 'emitEvent'>, database: OfflineDatabase): InMemoryDb {
  let state = State.empty
  let isSupported = false
  let generation = 0
  const listeners = new Set<ChangeListener>()
  /** Lists and workspaces that memory has, or will have. */
  const loading = new Map<string, Promise<void>>()
  /** The last change of each list that was made on the device alone. */
  const changing = new Map<number, Promise<void>>()
  /** Lists of which the device has more than memory, since they could not be read. */
  const unread = new Set<number>()
  const writer = makeWriter(database)
  const reads = makeTurns(maxReads)
  /** Until then the device has what belongs to the one before. */
  let emptied: Promise<unknown> | undefined

  const tell = (changes: readonly RecordChange[], origin: ChangeOrigin) => {
    for (const listener of listeners) {
      try {
        listener(changes, origin)
      } catch (error) {
        console.error('A listener to the data failed', error)
      }
    }
  }

  function change(write: (step: DataStep) => void, origin: ChangeOrigin): RecordChange[] {
    const { state: next, changes } = state.change(write)
    state = next
    if (changes.length) tell(changes, origin)
    return changes
  }

  function isKept({ resource, identifiers }: RecordChange, forcePersist: boolean): boolean {
    const { home, scope, cellOf } = placeOf(resource)
    const listId = cellOf(identifiers as never) as number
    // A bucket that holds one entry would take the place of one that holds hundreds. The synchronisation brings the
    // change.
    const isListKept = () => isActive(state.get('LIST_SYNCHRONIZATION', { listId })) && !unread.has(listId)
    return isSupported && Boolean(placeOf(home).kept) && (forcePersist || scope !== 'listId' || isListKept())
  }

  const cellsOf = (owner: Owner): ChangedRecord[] =>
    keptPlaces('listId' in owner ? 'listId' : 'workspaceId').map(([resource]) => ({
      resource,
      identifiers: owner as never,
    }))

  async function save(writes: readonly DatabaseWrite[]): Promise<void> {
    try {
      await writer.write(writes)
    } catch (error) {
      if (isQuotaExceededError(error)) emitEvent({ name: 'workerError', workerErrorType: 'QUOTA_EXCEEDED' })
      throw error
    }
  }

  /** `held`: records that memory had already, and the device may not have. */
  async function persist(
    changes: readonly RecordChange[],
    { forcePersist = false, staysInMemory = false }: Parameters<InMemoryDb['update']>[1] = {},
    held: readonly ChangedRecord[] = [],
  ): Promise<void> {
    const kept = changes.filter(change => isKept(change, forcePersist))
    if (!kept.length && !held.length) return
    try {
      await save(planWrites([...held, ...kept], state))
    } catch (error) {
      if (staysInMemory) throw error
      // Only these records go back, and only where nobody has written since.
      change(step => {
        for (const { resource, identifiers, before, after } of kept.toReversed())
          if (step.get(resource, identifiers as never) === after)
            step.set(resource, identifiers as never, (before ?? null) as never)
      }, {})
      throw error
    }
  }

  async function start(): Promise<void> {
    isSupported = await database.isSupported()
    if (!isSupported) return
    await database.takeOver()
    const load = async () => change(await readCells(database), { isFromDevice: true })
    try {
      await load()
    } catch (error) {
      console.error('The copy on this device can not be read and is begun anew', error)
      await database.reset()
      await load()
    }
  }
  const initialLoad = start()
  initialLoad.catch(() => {})

  async function update(write: (step: DataStep) => void, options: Parameters<InMemoryDb['update']>[1] = {}) {
    await initialLoad
    await persist(change(write, { user: options.user }), options)
  }

  function isListAvailableOffline({ listId }: { listId: number }): boolean {
    if (!Number.isInteger(listId)) throw new TavrikError('API_VALIDATION_FAILED', 'listId is not of type number')
    return Boolean(state.get('LIST_SYNCHRONIZATION', { listId })?.wasSynchronizedAtLeastOnce)
  }

  async function updateOnDevice(listId: number, uuids: Uuids, write: (step: DataStep) => void): Promise<void> {
    const begunIn = generation
    const changed = (changing.get(listId) ?? initialLoad).then(async () => {
      const lay = await readCells(database, 'listId', listId, uuids)
      const { state: written, changes } = state.change(lay).state.change(write)
      if (begunIn === generation) await save(planWrites(changes, written))
      return new Set(changes.map(({ resource }) => placeOf(resource).home))
    })
    changing.set(
      listId,
      changed.then(
        () => {},
        () => {},
      ),
    )
    const resources = await changed
    // Until then nobody here has seen anything of it.
    if (isListAvailableOffline({ listId }))
      for (const resource of resources)
        emitEvent({ name: 'resourceChanged', resource, identifiers: { listId }, changes: { reloadNeeded: true } })
  }

  /** Once for each, and again after a failure. `read` answers nothing where the device has nothing. */
  function loadOnce(key: string, read: () => Promise<((step: DataStep) => void) | undefined>): Promise<void> {
    const present = loading.get(key)
    if (present) return present
    const loaded = Promise.all([initialLoad, emptied])
      .then(read)
      .then(lay => {
        // Else somebody else works here by now.
        if (lay && loading.get(key) === loaded) change(lay, { isFromDevice: true })
      })
    loading.set(key, loaded)
    loaded.catch(() => loading.get(key) === loaded && loading.delete(key))
    return loaded
  }
  const keyOfList = (listId: number) => `list-${listId}`

  async function readList(listId: number, isUrgent: boolean) {
    await changing.get(listId)
    if (!isSupported) return undefined
    const isKeptHere = isActive(state.get('LIST_SYNCHRONIZATION', { listId }))
    try {
      const lay = isKeptHere
        ? await reads.run(listId, isUrgent, () => readCells(database, 'listId', listId))
        : await readCells(database, 'listId', listId, 'all', keptOfEveryList)
      unread.delete(listId)
      return lay
    } catch (error) {
      if (!isKeptHere) return undefined
      unread.add(listId)
      throw error
    }
  }

  function ensureListStateIsLoaded({ listId }: { listId: number }, isUrgent = true): Promise<void> {
    if (isUrgent) reads.hurry(listId)
    return loadOnce(keyOfList(listId), () => readList(listId, isUrgent))
  }
  const ensureWorkspaceStateIsLoaded = ({ workspaceId }: { workspaceId: number }) =>
    loadOnce(`workspace-${workspaceId}`, async () =>
      isSupported ? readCells(database, 'workspaceId', workspaceId) : undefined,
    )

  return {
    initialLoad,
    getData: () => state,
    update,
    onChange(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    async updateCopy(owner, uuids, write) {
      if ('listId' in owner && !loading.has(keyOfList(owner.listId))) {
        await updateOnDevice(owner.listId, uuids, write)
        return
      }
      await ('listId' in owner ? ensureListStateIsLoaded(owner) : ensureWorkspaceStateIsLoaded(owner))
      const set: ChangedRecord[] = []
      const changes = change(step => write(noting(step, set)), {})
      await persist(changes, {}, set)
    },
    async clearRecordsOf(owner, staying, write) {
      await initialLoad
      if ('listId' in owner)
        await Promise.allSettled([changing.get(owner.listId), loading.get(keyOfList(owner.listId))])
      const cells = cellsOf(owner).filter(({ resource }) => !staying.includes(resource))
      const changes = change(step => {
        for (const { resource, identifiers } of cells) step.set(resource, identifiers, null)
        write(step)
      }, {})
      const arrived = 'listId' in owner ? [{ store: 'arrivedEntries', without: owner.listId }] : []
      if (isSupported) await save([...arrived, ...planWrites([...cells, ...changes], state)])
    },
    arrivedPages: makeArrivedPages(database, save),
    getNeededListIds: () =>
      [...loading.keys()].flatMap(key => (key.startsWith('list-') ? Number(key.slice('list-'.length)) : [])),
    device: { ...database, write: save },
    async clear({ stayLoggedIn = false, user } = {}) {
      const token = state.get('ACCESS_TOKEN', {})
      generation++
      loading.clear()
      // First in memory: what is written from now on is no longer of the old data.
      change(step => {
        for (const [resource, place] of allPlaces()) {
          if (place.home === resource)
            for (const cell of state.cells(resource).keys())
              step.set(resource, (place.scope ? { [place.scope]: cell } : {}) as never, null)
        }
        if (stayLoggedIn && token) step.set('ACCESS_TOKEN', {}, token)
        if (user) step.set('CURRENT_USER', {}, user)
      }, {})
      if (!isSupported) return
      // One transaction, and nothing after it: neither a crash nor somebody who signs in meanwhile comes in between.
      const staying = [...(stayLoggedIn ? ['access-token'] : []), ...(user ? ['current-user'] : [])]
      const reset = writer.run(() => database.reset(staying))
      emptied = reset.catch(() => {})
      await reset
    },
    getGeneration: () => generation,
    isIndexedDBSupported: () => isSupported,
    isListAvailableOffline,
    isWorkspaceAvailableOffline: ({ workspaceId }) =>
      Boolean(state.get('WORKSPACE_SYNCHRONIZATION', { workspaceId })?.wasSynchronizedAtLeastOnce),
    ensureListStateIsLoaded: list => ensureListStateIsLoaded(list),
    ensureWorkspaceStateIsLoaded,
    ensureOrganizationStateIsLoaded: ({ organizationId }) =>
      loadOnce(`organization-${organizationId}`, async () =>
        isSupported ? readCells(database, 'organizationId', organizationId) : undefined,
      ),
    async ensureStatesAreLoaded({ listIds = [], workspaceIds = [] }) {
      await Promise.all([
        ...listIds.map(listId => ensureListStateIsLoaded({ listId }, listIds.length <= maxUrgent)),
        ...workspaceIds.map(workspaceId => ensureWorkspaceStateIsLoaded({ workspaceId })),
      ])
    },
    getSizeOfStorageInBytes: async () => (await navigator.storage?.estimate())?.usage ?? 0,
  }
}
