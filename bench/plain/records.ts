/** One record each, as most pages keep them: written in one transaction, and read back with a single request. */
const name = 'plain-records'

/**
 * Each call opens a connection of its own. At version 1 the upgrade runs only where the database
 * does not exist yet, and the store is there before `open` resolves.
 */
const open = () =>
  new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open(name, 1)
    request.onupgradeneeded = () => request.result.createObjectStore(name, { keyPath: 'uuid' })
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

export async function writeRecords(records: readonly object[]): Promise<void> {
  const transaction = (await open()).transaction(name, 'readwrite', { durability: 'relaxed' })
  const store = transaction.objectStore(name)
  // The puts are not awaited one by one. A record whose `uuid` is already stored replaces the old
  // one.
  for (const record of records) store.put(record)
  await new Promise((resolve, reject) => {
    // A put succeeds before its transaction has committed, so only this event says that all the
    // records are written.
    transaction.oncomplete = resolve
    transaction.onerror = reject
  })
}

export async function readRecords(): Promise<object[]> {
  const request = (await open()).transaction(name).objectStore(name).getAll()
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = reject
  })
}
