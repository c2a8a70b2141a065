/** People who work in one list of a real server, each with a store and a connection of their own. */
import { expect, vi } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { openList } from '../../server/lists/testing'
import type { Collaborators, ConnectionState } from '../interfaces'
import { openStore } from '../sync/testing'

type OpenedColleagues = Awaited<ReturnType<typeof openList>>

/** A connection that one person has or has not, while the server serves the others. */
function makeOwnConnection() {
  const listeners = new Set<(state: ConnectionState) => void>()
  let state: ConnectionState = { onLine: true, status: 200 }
  return {
    set(onLine: boolean): void {
      state = { onLine, status: onLine ? 200 : -1 }
      for (const listener of listeners) listener(state)
    },
    checker: (): Collaborators['connectionChecker'] => ({
      isOnline: () => state.onLine,
      getConnection: () => state,
      onConnectionChanged(listener) {
        listeners.add(listener)
        return () => listeners.delete(listener)
      },
      checkConnection: async () => {},
      noteAnswer() {},
    }),
  }
}

export async function openPerson({ url, listId }: OpenedColleagues, token: string) {
  const connection = makeOwnConnection()
  const store = await openStore({ url, token, parts: { connectionChecker: connection.checker } as never })
  const { optimisticState } = store
  await vi.waitFor(() => expect(store.inMemoryDb.isListAvailableOffline({ listId })).toBe(true), { timeout: 60_000 })
  await store.inMemoryDb.ensureListStateIsLoaded({ listId })
  const data = () => optimisticState.getData()
  const entries = () => [...(data().get('LIST_ENTRIES', { listId })?.values() ?? [])]
  /** The entries right before the next change of this person's own: others' changes can still arrive until then. */
  function watch(): () => ReadonlyMap<string, ListEntry> {
    const take = () => new Map(entries().map(entry => [entry.uuid, entry]))
    let [before, confirmed, isOver] = [take(), store.inMemoryDb.getData(), false]
    const stop = optimisticState.onChange(() => {
      const isOwn = confirmed === store.inMemoryDb.getData()
      confirmed = store.inMemoryDb.getData()
      isOver ||= isOwn
      if (!isOver) before = take()
    })
    return () => {
      stop()
      return before
    }
  }
  return {
    ...store,
    watch,
    userId: data().get('CURRENT_USER', {})?.id as number,
    entries,
    find: (uuid: string) => data().get('LIST_ENTRY', { listId, uuid }),
    isOnline: () => connection.checker().isOnline(),
    setOnline(value: boolean): void {
      store.settings.pretendToBeOffline = !value
      connection.set(value)
    },
    /** Sends what waits, and hears what the others did. */
    async catchUp(): Promise<void> {
      const isSettled = () => optimisticState.isQueueEmpty() || optimisticState.getQueue().some(({ error }) => error)
      while (!isSettled()) await new Promise(resolve => setTimeout(resolve, 1))
      store.synchronization.triggerListSynchronization({ listId })
      await store.synchronization.whenIdle()
    },
  }
}
export type Person = Awaited<ReturnType<typeof openPerson>>
