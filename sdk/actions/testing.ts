/** A small working server in memory, which can refuse, lose answers and be out of reach, and a store that talks to it. */
import 'temporal-polyfill/global'
import '#contract/all'
import { vi } from 'vitest'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { DispatchedAction, DispatchOptions } from '#contract/store'
import { archiveEntries, restoreEntries } from '#shared/entries/archive'
import { createEntry } from '#shared/entries/create'
import type { EntryStep } from '#shared/entries/data'
import { reorderEntry } from '#shared/entries/reorder'
import { aList, openData, taskFields } from '#shared/entries/testing'
import { updateEntry } from '#shared/entries/update'
import { type ErrorKey, TavrikError } from '#shared/errors'
import { createUUID } from '#shared/random'
import type { AnyAction, Ask, Collaborators, ConnectionState, DataState, QueueStorage, StoredAction, StoredChange } from '../interfaces'
import { makeInMemoryDb } from '../storage/in-memory-db'
import { ReplacedStoreError } from '../storage/offline-database'
import { OfflineError } from '../transport/tavrik-fetch'
import { type AnyHandler, actedOf, canBeShown, makeHandlers } from './handlers'
import { makeOptimisticState } from './optimistic-state'

export const me = {
  id: 1,
  uuid: 'mara',
  username: 'mara',
  fullname: 'Mara',
  displayname: 'Mara',
  initials: 'M',
  timezone: 'Europe/Berlin',
  updated_at: '2031-01-01',
}
const fields = taskFields.filter(({ uuid }) => uuid !== 'sub')

type Asked = { listAllId: number; entryAllId: string }

export function openServer() {
  const data = openData({ elements: fields })
  let user = me
  let clock = Date.parse('2031-03-03T12:00:00.000Z')
  let lastId = 0
  const answered = new Map<string, () => unknown>()
  const carriedOut: string[] = []
  const refusals: ErrorKey[] = []
  let isLosingAnswers = false
  let isOnline = true
  let written: ListEntry[] = []

  /** As the real one: it knows the time, and gives new entries their ids. */
  const step: EntryStep = {
    ...data,
    get now() {
      return new Date(clock).toISOString()
    },
    put(entry) {
      const kept = data.put({ ...entry, id: entry.id ?? ++lastId, shortId: entry.shortId ?? `e${lastId}` })
      written = [...written.filter(({ uuid }) => uuid !== kept.uuid), kept]
      return kept
    },
  }
  const entryOf = ({ listAllId, entryAllId }: Asked) => data.all(listAllId).get(entryAllId) as ListEntry
  const updated = (asked: Asked, change: (of: { listId: number; uuid: string }) => unknown) => {
    change({ listId: asked.listAllId, uuid: asked.entryAllId })
    const others = written.map(({ uuid }) => uuid).filter(uuid => uuid !== asked.entryAllId)
    return () => ({ entry: entryOf(asked), entries: others.map(entryAllId => entryOf({ ...asked, entryAllId })) })
  }

  /** Each carries out its request, and says how to read the answer, now and when the request comes again. */
  const routes: Record<string, (...asked: never[]) => () => unknown> = {
    'POST lists/:listAllId/entries': (values: EntryValues & { uuid: string }, asked: Asked) => {
      createEntry(step, { listId: asked.listAllId, uuid: values.uuid, values })
      return () => entryOf({ ...asked, entryAllId: values.uuid })
    },
    'PUT lists/:listAllId/entries/:entryAllId': (values: EntryValues, asked: Asked) => updated(asked, of => updateEntry(step, { ...of, values })),
    'PUT lists/:listAllId/entries/:entryAllId/sort': (move: object, asked: Asked) => updated(asked, of => reorderEntry(step, { ...of, ...move })),
    'PUT lists/:listAllId/entries/:entryAllId/deprecate': (_: object, asked: Asked) =>
      updated(asked, ({ listId, uuid }) => archiveEntries(step, { listId, listEntryUuids: [uuid] })),
    'PUT lists/:listAllId/deprecated-entries/:entryAllId/restore': (asked: Asked) =>
      updated(asked, ({ listId, uuid }) => restoreEntries(step, { listId, listEntryUuids: [uuid] })),
    'PUT users/me': ({ fullname }: { fullname: string }) => {
      user = { ...user, fullname }
      return () => user
    },
  }

  return {
    all: () => data.all(),
    get user() {
      return user
    },
    /** The uuid of each action that was carried out, in order. */
    carriedOut,
    refuseNext: (error: ErrorKey) => void refusals.push(error),
    loseAnswers(value: boolean) {
      isLosingAnswers = value
    },
    isOnline: () => isOnline,
    cut(value: boolean) {
      isOnline = !value
    },
    /** Somebody else changes an entry. */
    change(uuid: string, values: EntryValues): ListEntry {
      clock += 1000
      return updateEntry(step, { listId: 1, uuid, values })
    },
    create(uuid: string, values: EntryValues = {}): ListEntry {
      clock += 1000
      return createEntry(step, { listId: 1, uuid, values })
    },
    askAs:
      (uuid: string): Ask =>
      async (name, ...asked) => {
        await Promise.resolve()
        if (!isOnline) throw new OfflineError()
        const refusal = refusals.shift()
        if (refusal) throw new TavrikError(refusal)
        const key = `${uuid} ${name}`
        if (!answered.has(key)) {
          clock += 1000
          written = []
          const route = routes[name]
          if (!route) throw new Error(`The fake server does not know ${name}`)
          answered.set(key, route(...(asked as unknown as never[])))
          carriedOut.push(uuid)
        }
        if (isLosingAnswers) throw new OfflineError()
        return structuredClone(answered.get(key)?.()) as never
      },
  }
}
export type FakeServer = ReturnType<typeof openServer>

/** A disk that outlives its store. */
export function openDisk() {
  const kept = { actions: new Map<number, StoredAction>(), changes: new Map<number, StoredChange>() }
  let term = 0
  let isFull = false
  return {
    kept,
    fill(value: boolean) {
      isFull = value
    },
    open(): QueueStorage {
      let own = 0
      return {
        async load() {
          own = ++term
          return structuredClone({ actions: [...kept.actions.values()], changes: [...kept.changes.values()] })
        },
        async write(writes) {
          await Promise.resolve()
          if (own < term) throw new ReplacedStoreError()
          const records = (['actions', 'changes'] as const).flatMap(name => (writes[name] ?? []).map(record => ({ name, record })))
          if (isFull && records.some(({ record }) => typeof record !== 'number')) throw new DOMException('Full', 'QuotaExceededError')
          for (const { name, record } of records) {
            if (typeof record === 'number') kept[name].delete(record)
            else (kept[name] as Map<number, unknown>).set(record.number, structuredClone(record))
          }
        },
      }
    },
  }
}

/** A store that has read everything from the server. Another one on the same disk is what a restart leaves. */
export async function openStore({ server = openServer(), disk = openDisk(), owner = 'mara' as string | null } = {}) {
  const listeners = new Set<(state: ConnectionState) => void>()
  const end = new AbortController()
  const emitEvent = vi.fn()
  const inMemoryDb = makeInMemoryDb({ emitEvent }, { isSupported: async () => false } as never)
  const state = () => ({ onLine: server.isOnline(), status: server.isOnline() ? 200 : -1 })
  let seen = state()
  const look = async () => {
    seen = state()
    for (const listener of listeners) listener(seen)
  }
  const synchronize = () =>
    inMemoryDb.update(step => {
      step.set('CURRENT_USER', {}, server.user)
      step.set('WORKSPACES_WITH_LISTS', {}, [
        { id: 1, uuid: 'workspace', name: 'Home', resourceType: 'base', parentWorkspaceId: null, visibility: 0, lists: [aList()] },
      ])
      step.set('LIST_ELEMENTS', { listId: 1 }, Object.fromEntries(fields.map(field => [field.uuid, field])))
      step.set('LIST_ENTRIES', { listId: 1 }, server.all() as never)
    })
  const collaborators = {
    settings: { serverUrl: '', appType: 'base', clientVersion: '1', pretendToBeOffline: false },
    inMemoryDb,
    queueStorage: disk.open(),
    connectionChecker: {
      isOnline: () => seen.onLine,
      getConnection: () => seen,
      onConnectionChanged(listener: (state: ConnectionState) => void) {
        listeners.add(listener)
        return () => listeners.delete(listener)
      },
      checkConnection: look,
    },
    tavrikFetch: { forAction: ({ uuid }: { uuid: string }) => server.askAs(uuid), serverTime: () => new Date() },
    synchronization: { eventuallySynchronizeListEntries: synchronize },
    emitEvent,
    ended: end.signal,
  } as unknown as Collaborators
  const handlers = makeHandlers(collaborators)
  const store = makeOptimisticState(collaborators, () => handlers)
  await synchronize()
  await store.setOwner(owner)

  return {
    store,
    server,
    disk,
    emitEvent,
    inMemoryDb,
    synchronize,
    look,
    dispatch: (action: AnyAction, options: DispatchOptions = {}) =>
      store.dispatch({ ...action, ...options, uuid: createUUID() } as unknown as DispatchedAction),
    entry: (uuid: string) => store.getData().get('LIST_ENTRY', { listId: 1, uuid }),
    confirmed: () => inMemoryDb.getData(),
    /** What people must see: all that is queued, applied anew, one after the other. */
    workOut(): DataState {
      let state = inMemoryDb.getData()
      for (const action of store.getQueue()) {
        const handler = handlers.get(action.action) as AnyHandler
        try {
          state = state.change(step => canBeShown(handler, step, action) && handler.optimistic?.(step, actedOf(action))).state
        } catch {
          // It changes nothing.
        }
      }
      return state
    },
    whenIdle: () =>
      vi.waitFor(() => {
        if (!store.isQueueEmpty()) throw new Error('Something is still queued')
      }),
    end: () => end.abort(),
  }
}
