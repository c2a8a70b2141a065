/**
 * Which accesses are being loaded. The answer may be older than news that comes meanwhile, so whoever hears such news
 * waits for it.
 */
import type { InMemoryDb } from '../interfaces'
import type { Holder } from '../storage/people'

const running = new WeakMap<InMemoryDb, Map<string, Promise<unknown>>>()
const keyOf = (holder: Holder) => JSON.stringify(holder)

/** `loading` settles when the answer is held. */
export function noteAccessLoad(inMemoryDb: InMemoryDb, holder: Holder, loading: Promise<unknown>): void {
  const loads = running.get(inMemoryDb) ?? new Map<string, Promise<unknown>>()
  running.set(inMemoryDb, loads)
  const key = keyOf(holder)
  loads.set(key, loading)
  const forget = () => void (loads.get(key) === loading && loads.delete(key))
  loading.then(forget, forget)
}

export async function whenAccessesAreLoaded(inMemoryDb: InMemoryDb, holder: Holder): Promise<void> {
  await running
    .get(inMemoryDb)
    ?.get(keyOf(holder))
    ?.catch(() => {})
}
