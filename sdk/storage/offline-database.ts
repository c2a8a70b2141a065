/**
 * The copy of the data on this device: one database, a store for each kind of record and one for single values.
 * Every write is one transaction, and carries the term of the store that writes: a store that another one has replaced
 * while it slept writes nothing.
 */
import { chunk } from 'es-toolkit'
import { deleteDB } from 'idb'
import { isQuotaExceededError } from '#shared/errors/quota-exceeded'
import { makeConnection } from './connection'
import { type Bucket, bucketCount } from './entry-buckets'

export type DatabaseKey = string | number | (string | number)[]
export type DatabaseWrite = { store: string } & (
  | { key: DatabaseKey /** Absent: the record goes. */; value?: unknown }
  /** Takes away all whose key begins with this, or all there are. */
  | { without: number | string | 'everything' }
)

/** Another store of this origin has taken over: this one must not write any more. */
export class ReplacedStoreError extends Error {
  override name = 'ReplacedStoreError'
}

/** Key fields of each store; the indices besides the one on these. */
const stores: Record<string, { keyFields: readonly string[]; indices?: readonly (readonly string[])[] }> = {
  accesses: { keyFields: ['resourceType', 'resourceId'] },
  listEntries: { keyFields: ['listId', 'bucket'] },
  listElements: { keyFields: ['listId', 'uuid'] },
  listActivities: {
    keyFields: ['listId', 'uuid'],
    indices: [
      ['listId', 'created_at'],
      ['listId', 'listEntryUUID', 'created_at'],
    ],
  },
  workspaceActivities: { keyFields: ['workspaceId', 'uuid'], indices: [['workspaceId', 'created_at']] },
  documents: { keyFields: ['workspaceId'] },
  listViews: { keyFields: ['listId', 'uuid'] },
  workspaceViews: { keyFields: ['workspaceId', 'uuid'] },
  userViews: { keyFields: ['uuid'] },
  listFilters: { keyFields: ['listId', 'uuid'] },
  recurrenceRules: { keyFields: ['listId', 'id'] },
  listSynchronizations: { keyFields: ['listId'] },
  workspaceSynchronizations: { keyFields: ['workspaceId'] },
  backgrounds: { keyFields: ['id'] },
  users: { keyFields: ['id'] },
  groups: { keyFields: ['id'] },
  userTags: { keyFields: ['id'] },
  userTagAssignments: { keyFields: ['id'] },
  notifications: { keyFields: ['id'] },
  minimalNewNotifications: { keyFields: ['id'] },
  /** Pages of a first synchronisation, as they came; they are laid into buckets after the last one. */
  arrivedEntries: { keyFields: ['listId', 'page', 'part'] },
}
const values = 'keyValue'
/** Milliseconds for which a long write may keep the thread to itself. */
const maxTurnMs = 8
const bucketsAtOnce = 16
const storageVersion = 35
/** What every reset leaves in place. */
const lasting = ['db-version', 'writer-term', 'tavrik-offline-storage-queue']

export interface OfflineDatabase {
  /** False where the browser keeps nothing: then all of it lives in memory. */
  isSupported(): Promise<boolean>
  get(store: string, key: DatabaseKey): Promise<unknown>
  getValue(key: string): Promise<unknown>
  /** All of a store, or those whose key begins with `first`, in the order of their keys. */
  getAll(store: string, first?: number | string): Promise<unknown[]>
  /** From the last one backwards, as long as `visit` says so: those whose values of an index begin with `first`. */
  walkBack(
    store: string,
    fields: readonly string[],
    first: readonly (string | number)[],
    visit: (record: unknown) => boolean,
  ): Promise<void>
  /** Those of a list's buckets that have one of these numbers. */
  getBuckets(listId: number, numbers: Iterable<number> | 'all'): Promise<(Bucket | undefined)[]>
  write(writes: readonly DatabaseWrite[]): Promise<void>
  /** Empties all but these values, the token where none are named, in one transaction. It needs no room. */
  reset(staying?: readonly string[]): Promise<void>
  /** From now on this store is the one that writes. */
  takeOver(): Promise<void>
  /** Until it is needed again. */
  close(): Promise<void>
}

/**
 * A full disk can still be read, and what waits there be sent. Then the first write for which there is room brings the
 * term along.
 */
export async function claimTerm(
  { store, done }: { store: Pick<ObjectStore, 'put'>; done: Promise<void> },
  key: string,
  term: number,
): Promise<void> {
  try {
    await Promise.all([store.put(term, key), done])
  } catch (error) {
    if (!isQuotaExceededError(error)) throw error
  }
}

const startingWith = (first: number | string) => IDBKeyRange.bound([first], [first, []])

export function makeOfflineDatabase(): OfflineDatabase {
  let support: Promise<boolean> | undefined
  let term = 0

  const { open, close } = makeConnection('tavrik-offline-storage', database => {
    for (const [name, { keyFields, indices = [] }] of Object.entries(stores)) {
      const store = database.createObjectStore(name)
      for (const fields of indices) store.createIndex(fields.join('-'), [...fields])
      // Entries are read by key: an index over them costs more than it gives.
      if (name !== 'listEntries' && name !== 'arrivedEntries')
        store.createIndex(keyFields.join('-'), keyFields.length > 1 ? [...keyFields] : (keyFields[0] as string), {
          unique: true,
        })
    }
    database.createObjectStore(values)
  })

  /** One transaction over these stores; nothing of it lasts when it fails, or when another store writes by now. */
  async function inTransaction(
    names: readonly string[],
    plan: (kept: ObjectStore) => readonly DatabaseWrite[] | Promise<readonly DatabaseWrite[]>,
  ): Promise<void> {
    const database = await open()
    const transaction = database.transaction([...new Set([...names, values])], 'readwrite', { durability: 'relaxed' })
    const storedTerm = ((await transaction.objectStore(values).get('writer-term')) as number | undefined) ?? 0
    if (storedTerm > term) {
      transaction.abort()
      await transaction.done.catch(() => {})
      throw new ReplacedStoreError('Another store writes to this device by now')
    }
    try {
      const writes = await plan(transaction.objectStore(values) as never)
      const claim =
        storedTerm < term && writes.some(needsRoom) ? [{ store: values, key: 'writer-term', value: term }] : []
      await putAll(transaction as never, [...claim, ...writes])
    } catch (error) {
      try {
        transaction.abort()
      } catch {
        // It had ended by itself, and says why.
        await transaction.done
      }
      await transaction.done.catch(() => {})
      throw error
    }
    await transaction.done
  }

  return {
    isSupported() {
      support ??= Promise.resolve()
        // A page of an early version that is still open keeps it for as long as it lives.
        .then(
          () =>
            new Promise(
              (resolve, reject) => void deleteDB('Tavrik Offline Storage', { blocked: resolve }).then(resolve, reject),
            ),
        )
        .then(open)
        .then(
          () => true,
          error => {
            console.info('This browser keeps no data: lists are not available offline.', error)
            return false
          },
        )
      return support
    },
    get: async (store, key) => (await open()).get(store, key),
    getValue: async key => (await open()).get(values, key),
    getAll: async (store, first) => (await open()).getAll(store, first === undefined ? undefined : startingWith(first)),
    async walkBack(store, fields, first, visit) {
      const index = (await open()).transaction(store).store.index(fields.join('-'))
      let cursor = await index.openCursor(IDBKeyRange.bound(first, [...first, []]), 'prev')
      while (cursor && visit(cursor.value)) cursor = await cursor.continue()
    },
    async getBuckets(listId, numbers) {
      const { store } = (await open()).transaction('listEntries')
      const buckets: (Bucket | undefined)[] = new Array(bucketCount).fill(undefined)
      // Most lists fill few of them, and asking for one that is not there takes as long.
      const all = async () =>
        ((await store.getAllKeys(startingWith(listId))) as [number, number][]).map(([, number]) => number)
      // One by one, so that no answer holds up the thread until all of a long list is unpacked; and few at a time, since
      // whoever asks something meanwhile has to wait for all that were asked for before.
      for (const some of chunk(Array.from(numbers === 'all' ? await all() : numbers), bucketsAtOnce))
        await Promise.all(
          some.map(async number => {
            buckets[number] = await store.get([listId, number])
          }),
        )
      return buckets
    },
    write: writes =>
      inTransaction(
        writes.map(write => write.store),
        () => writes,
      ),
    reset: (staying = ['access-token']) =>
      inTransaction(Object.keys(stores), async kept => {
        const keys = (await kept.getAllKeys()).filter(key => ![...lasting, ...staying].includes(String(key)))
        return [
          ...Object.keys(stores).map(store => ({ store, without: 'everything' })),
          ...keys.map(key => ({ store: values, key })),
        ]
      }),
    close,
    async takeOver() {
      const database = await open()
      const transaction = database.transaction(values, 'readwrite')
      term = (((await transaction.store.get('writer-term')) as number | undefined) ?? 0) + 1
      await claimTerm(transaction, 'writer-term', term)
      if ((await database.get(values, 'db-version')) === storageVersion) return
      await this.reset()
      try {
        await this.write([{ store: values, key: 'db-version', value: storageVersion }])
      } catch (error) {
        // On a full disk people work all the same, and the next start begins anew.
        if (!isQuotaExceededError(error)) throw error
      }
    },
  }
}

/** What only takes away is carried out on a full disk too. */
export const needsRoom = (write: DatabaseWrite): boolean => 'value' in write && write.value !== undefined

async function putAll(
  transaction: { objectStore(name: string): ObjectStore },
  writes: readonly DatabaseWrite[],
): Promise<void> {
  let pausedAt = performance.now()
  for (const write of writes) {
    const written = put(transaction.objectStore(write.store), write)
    // It fails with its transaction, and that one tells why.
    written.catch(() => {})
    // Each record is copied here and now: others get their turn in between.
    if (performance.now() - pausedAt > maxTurnMs) {
      await written
      pausedAt = performance.now()
    }
  }
}

function put(store: ObjectStore, write: DatabaseWrite): Promise<unknown> {
  if ('without' in write)
    return write.without === 'everything' ? store.clear() : store.delete(startingWith(write.without))
  return write.value === undefined ? store.delete(write.key) : store.put(write.value, write.key)
}

interface ObjectStore {
  put(value: unknown, key: DatabaseKey): Promise<unknown>
  delete(key: DatabaseKey | IDBKeyRange): Promise<void>
  clear(): Promise<void>
  getAllKeys(): Promise<DatabaseKey[]>
}
