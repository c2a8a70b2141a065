/**
 * Lets one thread of this origin keep the store at a time, wherever each of them runs. The next one begins as soon as
 * the holder is gone, or at once where a page says that the holder no longer answers.
 */
import { openDB } from 'idb'
import { createUUID } from '#shared/utils/random'
import type { Stop } from '../interfaces'
import { storeName } from './lines'

export interface Candidate {
  /** Begins now, whoever holds the store. */
  takeOver(): void
  /** Begins again where the store is held here. */
  beginAnew(): void
  /** Nobody needs this thread any more. */
  leave(): void
}

/** `begin` starts the store and returns how to end it. It may be called again later, after others had their turn. */
export const holdStore = (begin: () => Stop): Candidate => (navigator.locks ? holdByLock(begin) : holdByRecord(begin))

function holdByLock(begin: () => Stop): Candidate {
  let end: Stop | undefined
  /** Which of this thread's requests has the lock: it can take it from itself. */
  let holder: symbol | undefined
  let queued: AbortController | undefined

  async function hold(options: LockOptions): Promise<void> {
    const request = Symbol()
    const untilTaken = navigator.locks.request(storeName, options, () => {
      holder = request
      end ??= begin()
      return new Promise<never>(() => {})
    })
    await untilTaken.catch(error => {
      // A browser that was told to keep nothing gives no locks. Then there is nothing to share either.
      if (error?.name === 'SecurityError') end ??= begin()
    })
    if (holder !== request) return
    holder = undefined
    const endStore = end
    // First: were the end to fail, this thread would never begin again, and its pages would wait for ever.
    end = undefined
    queue()
    endStore?.()
  }
  function queue(): void {
    queued?.abort()
    queued = new AbortController()
    void hold({ signal: queued.signal })
  }

  queue()
  return {
    takeOver() {
      if (holder) return
      queued?.abort()
      void hold({ steal: true })
    },
    beginAnew() {
      if (!end) return
      end()
      end = begin()
    },
    // The lock goes with the thread.
    leave() {},
  }
}

const renewEvery = 1000
/** A holder that has not renewed its record for so many looks is gone. */
const maxLooks = 3

interface HolderRecord {
  holder: string
  count: number
}

/** Pages on plain http have no locks. A record that the holder renews does the same, a little later. */
function holdByRecord(begin: () => Stop): Candidate {
  const me = createUUID()
  const database = openDB('tavrik-holder', 1, { upgrade: opened => void opened.createObjectStore('holder') })
  let end: Stop | undefined
  let seen: HolderRecord | undefined
  let looks = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  /** Reads and writes in one transaction, so that two never begin together. */
  async function look(isTakingOver: boolean): Promise<void> {
    const { store, done } = (await database).transaction('holder', 'readwrite')
    const record: HolderRecord | undefined = await store.get(storeName)
    looks = record && record.holder === seen?.holder && record.count === seen.count ? looks + 1 : 0
    seen = record
    const isHeldHere = end !== undefined && (!record || record.holder === me)
    const isFree = end === undefined && (!record || looks >= maxLooks || isTakingOver)
    if (isHeldHere || isFree) await store.put({ holder: me, count: (record?.count ?? 0) + 1 }, storeName)
    await done
    if (isFree) end = begin()
    else if (end && !isHeldHere) {
      end()
      end = undefined
    }
  }

  async function follow(isTakingOver = false): Promise<void> {
    try {
      await look(isTakingOver)
    } catch {
      // Where nothing can be kept, there is nothing to share either: every page has a store of its own.
      end ??= begin()
    }
    clearTimeout(timer)
    timer = setTimeout(follow, renewEvery)
  }

  async function leave(): Promise<void> {
    if (!end) return
    const transaction = (await database).transaction('holder', 'readwrite')
    void transaction.store.delete(storeName)
    // Without waiting for an answer: the thread may be gone by then.
    transaction.commit()
  }
  // Where the thread is the page itself, nobody else will tell it.
  globalThis.addEventListener('pagehide', leave)
  void follow()
  function beginAnew(): void {
    if (!end) return
    end()
    end = begin()
  }
  return { takeOver: () => void follow(true), beginAnew, leave }
}
