/** A disk that outlives its stores, as small as it can be: for tests outside of a browser. */
import { bucketCount } from './entry-buckets'
import {
  type DatabaseKey,
  type DatabaseWrite,
  needsRoom,
  type OfflineDatabase,
  ReplacedStoreError,
} from './offline-database'

/**
 * What is kept lives out here and not in open(), so databases opened from the same disk see each
 * other's writes, and a new one finds what an earlier one left.
 */
export function openDisk() {
  const kept = new Map<string, Map<string, { key: DatabaseKey; value: unknown }>>()
  // Number of the latest takeover. A database whose own number is lower has been replaced and may
  // no longer write.
  let term = 0
  let isFull = false
  let isFree = Promise.resolve()

  const storeOf = (name: string) => {
    const store = kept.get(name) ?? new Map<string, { key: DatabaseKey; value: unknown }>()
    kept.set(name, store)
    return store
  }
  // Keys are looked up as JSON text, since two arrays with the same parts would be different keys
  // to a Map. The clone keeps callers from changing what is kept.
  const read = (name: string, key: DatabaseKey) => structuredClone(storeOf(name).get(JSON.stringify(key))?.value)
  // The key [7, 'a'] is below 7; a key that is no array has to equal it.
  const isBelow = (key: DatabaseKey, first: number | string) => (Array.isArray(key) ? key[0] : key) === first

  function put(write: DatabaseWrite): void {
    const store = storeOf(write.store)
    if ('without' in write) {
      for (const [name, { key }] of store)
        if (write.without === 'everything' || isBelow(key, write.without)) store.delete(name)
    } else if (write.value === undefined) store.delete(JSON.stringify(write.key))
    else store.set(JSON.stringify(write.key), { key: write.key, value: structuredClone(write.value) })
  }

  return {
    fill(value: boolean) {
      isFull = value
    },
    /** Whatever is written waits for this. */
    keepBusy(until: Promise<void>) {
      isFree = until
    },
    open(): OfflineDatabase {
      let own = 0
      return {
        isSupported: async () => true,
        get: async (store, key) => read(store, key),
        getValue: async key => read('keyValue', key),
        getAll: async (name, first) =>
          [...storeOf(name).values()]
            .filter(({ key }) => first === undefined || isBelow(key, first))
            .map(({ value }) => structuredClone(value)),
        // Visits the records whose leading fields equal first, from the greatest last field down,
        // and stops as soon as visit returns something falsy.
        async walkBack(name, fields, first, visit) {
          const records = [...storeOf(name).values()].map(
            ({ value }) => structuredClone(value) as Record<string, string | number>,
          )
          const last = fields.at(-1) as string
          records
            .filter(
              record =>
                record[last] !== undefined && first.every((value, index) => record[fields[index] as string] === value),
            )
            .sort((one, other) => ((one[last] as string) < (other[last] as string) ? -1 : 1))
            .reverse()
            .every(record => visit(record))
        },
        close: async () => {},
        getBuckets: async (listId, numbers) => {
          // The answer has a slot for each bucket, at its own number; those not asked for stay
          // undefined.
          const buckets = new Array(bucketCount).fill(undefined)
          for (const number of numbers === 'all' ? buckets.keys() : numbers)
            buckets[number] = read('listEntries', [listId, number])
          return buckets
        },
        async write(writes) {
          await isFree
          // Checked after the wait, so a takeover that happened meanwhile is noticed. Before the
          // first takeover both numbers are 0 and writing is allowed.
          if (own < term) throw new ReplacedStoreError()
          if (isFull && writes.some(needsRoom)) throw new DOMException('Full', 'QuotaExceededError')
          writes.forEach(put)
        },
        async reset(staying = ['access-token']) {
          // The staying values have to be read before the clearing, which empties the keyValue
          // store too.
          const values = staying.map(key => ({ store: 'keyValue', key, value: read('keyValue', key) }))
          kept.clear()
          values.forEach(put)
        },
        async takeOver() {
          own = ++term
        },
      }
    },
  }
}
export type Disk = ReturnType<typeof openDisk>
