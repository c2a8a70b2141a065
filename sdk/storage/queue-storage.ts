/**
 * The queue on disk. It has a database of its own, which no reset, sign-out or new version of the other one touches.
 * Every write is one transaction and carries the term of the store that writes: one that was replaced writes nothing.
 */
import { isPlainObject, mapValues } from 'es-toolkit'
import type { QueueStorage, QueueWrites, StoredAction, StoredChange } from '../interfaces'
import { makeConnection } from './connection'
import { claimTerm, type DatabaseKey, type DatabaseWrite, needsRoom, ReplacedStoreError } from './offline-database'
import { makeWriter } from './writer'

const termKey = 'writer-term'
/**
 * Phones close the databases of an app that was in the background, and its first change would be lost. Whatever else is
 * called so fails again.
 */
const connectionErrors = ['InvalidStateError', 'AbortError', 'UnknownError']
const recordStores = ['actions', 'states', 'changes'] as const
const stores = [...recordStores, 'values']

export function makeQueueStorage(): QueueStorage {
  let term = 0
  let isSupported = true

  const { open, close } = makeConnection('tavrik-queue', database => {
    for (const name of stores) database.createObjectStore(name)
  })

  async function takeOver(): Promise<void> {
    const transaction = (await open()).transaction('values', 'readwrite')
    term = ((await transaction.store.get(termKey)) ?? 0) + 1
    await claimTerm(transaction, termKey, term)
  }

  /** One that can't be read, such as a file that is gone, keeps nobody from the others, and stays where it is. */
  async function readAll<T>(name: string): Promise<T[]> {
    const database = await open()
    try {
      return await database.getAll(name)
    } catch {
      const records: T[] = []
      for (const key of await database.getAllKeys(name)) {
        const record = await database
          .get(name, key)
          .catch(error => console.error('A change that was kept here can not be read', key, error))
        if (record) records.push(record)
      }
      return records
    }
  }

  async function write(writes: readonly DatabaseWrite[]): Promise<void> {
    // Nothing else may be waited for once the transaction is open.
    const values = await Promise.all(
      writes.map(async write =>
        'value' in write && keepsNoFiles ? packFiles(write.value) : (write as { value?: unknown }).value,
      ),
    )
    const transaction = (await open()).transaction(stores, 'readwrite', { durability: 'strict' })
    // Each request fails with its transaction, and only that one tells why.
    const ignore = () => {}
    transaction.done.catch(ignore)
    try {
      const storedTerm = (await transaction.objectStore('values').get(termKey)) ?? 0
      if (storedTerm > term) throw new ReplacedStoreError('Another store writes to this device by now')
      if (storedTerm < term && writes.some(needsRoom))
        transaction.objectStore('values').put(term, termKey).catch(ignore)
      for (const [index, write] of writes.entries()) {
        const store = transaction.objectStore(write.store)
        const { key } = write as { key: DatabaseKey }
        const value = values[index]
        ;(value === undefined ? store.delete(key) : store.put(value, key)).catch(ignore)
      }
    } catch (error) {
      transaction.abort()
      throw error
    }
    await transaction.done
  }

  const writer = makeWriter({
    async write(writes) {
      try {
        await write(writes)
      } catch (error) {
        if (!connectionErrors.includes((error as Error).name)) throw error
        await close()
        await write(writes)
      }
    },
  })

  return {
    async load() {
      try {
        await takeOver().catch(takeOver)
        return {
          actions: (await readAll<StoredAction>('actions')).map(unpackFiles),
          states: await readAll('states'),
          changes: (await readAll<StoredChange>('changes')).map(unpackFiles),
        }
      } catch (error) {
        isSupported = false
        console.info('This browser keeps no data: changes are lost when it ends before they are sent.', error)
        return { actions: [], states: [], changes: [] }
      }
    },
    write: async writes => {
      if (isSupported) await writer.write(recordStores.flatMap(store => writesTo(store, writes[store])))
    },
  }
}

const writesTo = (store: string, records: QueueWrites[(typeof recordStores)[number]] = []) =>
  records.map(record =>
    typeof record === 'number' ? { store, key: record } : { store, key: record.number, value: record },
  )

/** Safari on phones and tablets loses files that are stored as they are. In private windows no WebKit takes them. */
const keepsNoFiles = /iPhone|iPad|iPod|^(?=.*Version\/).*Safari/.test(globalThis.navigator?.userAgent ?? '')
const fileMark = '_SafariIndexedDbFileFix'

interface PackedFile {
  arrayBuffer: ArrayBuffer
  fileValues: { name: string; type: string; lastModified: number }
}

async function packFiles(value: unknown): Promise<unknown> {
  if (value instanceof File) {
    const { name, size, type, lastModified } = value
    return { arrayBuffer: await value.arrayBuffer(), fileValues: { name, size, type, lastModified }, [fileMark]: true }
  }
  if (Array.isArray(value)) return Promise.all(value.map(packFiles))
  if (!isPlainObject(value)) return value
  return Object.fromEntries(
    await Promise.all(Object.entries(value).map(async ([name, inner]) => [name, await packFiles(inner)])),
  )
}

/** Where none is, the value stays the same. */
export function unpackFiles<T>(value: T): T {
  if (Array.isArray(value)) return value.map(unpackFiles) as T
  if (!isPlainObject(value)) return value
  if (!(fileMark in value)) return mapValues(value, unpackFiles) as T
  const { arrayBuffer, fileValues } = value as unknown as PackedFile
  return new File([arrayBuffer], fileValues.name, fileValues) as T
}
