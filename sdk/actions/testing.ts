/**
 * A small working server in memory, which can refuse, lose answers and be out of reach, and a store that talks to it.
 */
import 'temporal-polyfill/global'
import '#contract/all'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { DispatchedAction, DispatchOptions, StoreEvent } from '#contract/store'
import { archiveEntries, restoreEntries } from '#shared/entries/archive'
import { createEntry } from '#shared/entries/create'
import type { EntryStep } from '#shared/entries/data'
import { reorderEntry } from '#shared/entries/reorder'
import { aList, openData, taskFields } from '#shared/entries/testing'
import { updateEntry } from '#shared/entries/update'
import { type ErrorKey, TavrikError } from '#shared/errors/errors'
import { applySettingsChange } from '#shared/settings/change-settings'
import type { SettingsChange } from '#shared/settings/chat-settings'
import type { StoredSettings } from '#shared/settings/settings'
import { createUUID } from '#shared/utils/random'
import type {
  AnyAction,
  Ask,
  Collaborators,
  ConnectionState,
  DataState,
  DataStep,
  QueueStorage,
  StoredAction,
  StoredChange,
  StoredState,
} from '../interfaces'
import { makeInMemoryDb } from '../storage/in-memory-db'
import { ReplacedStoreError } from '../storage/offline-database'
import { openDisk as openDataDisk } from '../storage/testing'
import { OfflineError } from '../transport/tavrik-fetch'
import { makeHandlers } from './find-handlers'
import { type AnyHandler, actedOf, canBeShown } from './handlers'
import { makeOptimisticState } from './optimistic-state'

/**
 * Also the user each server starts with. Changes there are made on copies, so this object stays
 * the same from one server to the next.
 */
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
/**
 * One set for the server's data, its elements route and the store's start, so that the three
 * agree.
 */
const fields = taskFields.filter(({ uuid }) => uuid !== 'sub')

interface OfEntry {
  listId: number
  uuid: string
}
interface SentAction {
  uuid: string
  action: string
  identifiers: OfEntry
  payload: unknown
}

/** Answers every request once: when it comes again, with the records as they are by then. */
export function openServer(entries: Iterable<ListEntry> = []) {
  const data = openData({ elements: fields, entries })
  let user: typeof me & { settings?: StoredSettings } = me
  // A fixed start that moves on by one second for each request carried out and each change by
  // somebody else. Time stamps are thus the same in each run: the first is 12:00:01.
  let clock = Date.parse('2031-03-03T12:00:00.000Z')
  let lastId = 0
  // Holds functions, not finished answers, under uuid and route. A repeated request is not carried
  // out again, but reads the records anew.
  const answered = new Map<string, () => unknown>()
  const carriedOut: string[] = []
  const refusals: ErrorKey[] = []
  const heard: unknown[][] = []
  let isLosingAnswers = false
  let isOnline = true
  let held = Promise.resolve()
  /** What the request that is being carried out has written, as it was before. */
  let written = new Map<string, ListEntry | undefined>()

  /** As the real one: it knows the time, and gives new entries their ids. */
  const step: EntryStep = {
    ...data,
    // A getter, so that each use sees the clock as it stands then. Copying this object by
    // spreading would freeze the time.
    get now() {
      return new Date(clock).toISOString()
    },
    put(entry) {
      // Just the first write of a request notes the former entry. An entry written twice must go
      // back to where it stood before the request, not to the state in between.
      if (!written.has(entry.uuid)) written.set(entry.uuid, find(entry.uuid))
      // An entry that has an id keeps it, and the short one follows from it: id 3 gives 'e3'.
      const id = entry.id ?? ++lastId
      return data.put({ ...entry, id, shortId: `e${id}` })
    },
  }
  // The cast hides that an unknown uuid gives undefined. `written` relies on that to tell new
  // entries from changed ones.
  const find = (uuid: string) => data.all().get(uuid) as ListEntry

  // What each action does to the data, by its name. The work is done by the shared entry functions
  // through `step`, so that ids, times and former states are noted.
  const actions: Record<string, (of: OfEntry, payload: never) => unknown> = {
    CREATE_LIST_ENTRY: (of, values: EntryValues) => createEntry(step, { ...of, values }),
    UPDATE_LIST_ENTRY: (of, values: EntryValues) => updateEntry(step, { ...of, values }),
    REORDER_LIST_ENTRY: (of, move: object) => reorderEntry(step, { ...of, ...move }),
    DEPRECATE_LIST_ENTRY: ({ listId, uuid }) => archiveEntries(step, { listId, listEntryUuids: [uuid] }),
    RESTORE_LIST_ENTRY: ({ listId, uuid }) => restoreEntries(step, { listId, listEntryUuids: [uuid] }),
    // The bulk actions name their entries in the payload, so just the list is taken from the
    // identifiers.
    DEPRECATE_LIST_ENTRIES: ({ listId }, named: { listEntryUuids: string[] }) =>
      archiveEntries(step, { listId, ...named }),
    RESTORE_LIST_ENTRIES: ({ listId }, named: { listEntryUuids: string[] }) =>
      restoreEntries(step, { listId, ...named }),
    UPDATE_CURRENT_USER: (_, { fullname }: { fullname: string }) => {
      user = { ...user, fullname }
    },
    UPDATE_CURRENT_USER_SETTINGS: (_, change: SettingsChange) => {
      // Settings that the change does not return stay as they were.
      user = { ...user, settings: { ...user.settings, ...applySettingsChange(user.settings, change) } }
    },
  }
  /** Which action a request asks for, and with which of the changed entries it is answered. */
  const one = (uuid: string, changed: string[]) => ({
    entry: find(uuid),
    entries: changed.filter(other => other !== uuid).map(find),
  })
  // The bulk routes have no entry of their own, so the uuid is ignored and what was changed is the
  // whole answer.
  const all = (_: string, changed: string[]) => changed.map(find)
  // Leads a request sent alone to the same action as in a transaction, and says how its answer is
  // read from the records.
  const routes: Record<string, [action: string, answer: (uuid: string, changed: string[]) => unknown]> = {
    'POST lists/:listAllId/entries': ['CREATE_LIST_ENTRY', find],
    'PUT lists/:listAllId/entries/:entryAllId': ['UPDATE_LIST_ENTRY', one],
    'PUT lists/:listAllId/entries/:entryAllId/sort': ['REORDER_LIST_ENTRY', one],
    'PUT lists/:listAllId/entries/:entryAllId/deprecate': ['DEPRECATE_LIST_ENTRY', one],
    'PUT lists/:listAllId/deprecated-entries/:entryAllId/restore': ['RESTORE_LIST_ENTRY', one],
    'PUT lists/:listAllId/entries-bulk/deprecate': ['DEPRECATE_LIST_ENTRIES', all],
    'PUT lists/:listAllId/entries-bulk/restore': ['RESTORE_LIST_ENTRIES', all],
    'PUT users/me': ['UPDATE_CURRENT_USER', () => user],
    'PUT users/me/settings': ['UPDATE_CURRENT_USER_SETTINGS', () => user],
  }

  /** All or none, and each once. */
  function carryOut(sent: readonly SentAction[]): string[] {
    // Marks how far the list went before this request, for cutting it back on failure.
    const done = carriedOut.length
    // The time moves once per request, so the actions of one transaction share a time stamp.
    clock += 1000
    // Forgets the former states of earlier requests, and also those noted by `change` and
    // `create`; a failure here would otherwise take those back as well.
    written = new Map()
    try {
      for (const { uuid, action, identifiers, payload } of sent) {
        // An action that went through before is passed over, even when it comes again in another
        // request.
        if (carriedOut.includes(uuid)) continue
        // An action that is not known here changes nothing, but still counts as carried out.
        actions[action]?.(identifiers, payload as never)
        carriedOut.push(uuid)
      }
    } catch (error) {
      // No former state means that this request created the entry, so it is removed again.
      for (const [uuid, before] of written) before ? data.put(before) : data.remove(1, uuid)
      // Shortened in place, because the same array is handed out as `carriedOut`.
      carriedOut.length = done
      throw error
    }
    return [...written.keys()]
  }

  // Carries the request out at once and returns a function that reads its answer. If it throws, no
  // answer is remembered, and the same request can be tried again.
  function answer(uuid: string, name: string, asked: readonly unknown[]): () => unknown {
    if (name === 'POST actions') {
      const changed = carryOut((asked[0] as { actions: SentAction[] }).actions)
      // The fake works with list 1 alone, so what was changed goes under that key.
      return () => ({ entriesPerList: { 1: changed.map(find) } })
    }
    if (name === 'GET lists/:listAllId/elements') return () => fields
    const [action, read] = routes[name] ?? []
    // Other routes change no records. They are noted under the uuid of their request and answered
    // with the user.
    if (!action || !read) {
      carriedOut.push(uuid)
      return () => user
    }
    // The identifiers for the path come last and the payload first. With one argument both are the
    // same object.
    const { listAllId, entryAllId } = asked.at(-1) as { listAllId: number; entryAllId?: string }
    const payload = asked[0]
    // When an entry is created its uuid stands in the payload, as the path names just the list.
    const of = { listId: listAllId, uuid: entryAllId ?? (payload as OfEntry).uuid }
    const changed = carryOut([{ uuid, action, identifiers: of, payload }])
    return () => read(of.uuid, changed)
  }

  return {
    all: () => data.all(),
    get user() {
      return user
    },
    /** The uuid of each action that was carried out, in order. */
    carriedOut,
    /** Every request that arrived, with what it carried. */
    heard,
    // Each request that gets this far uses up one refusal: with `times` 2 the next two fail and
    // the third goes through.
    refuseNext: (error: ErrorKey, times = 1) => void refusals.push(...new Array<ErrorKey>(times).fill(error)),
    /** Requests wait until the end of this is called. */
    hold(): () => void {
      let release = () => {}
      // The executor runs at once, so `release` is the real one when it is returned. Requests
      // already waiting keep the promise they began with.
      held = new Promise(resolve => {
        release = resolve
      })
      return release
    },
    loseAnswers(value: boolean) {
      isLosingAnswers = value
    },
    isOnline: () => isOnline,
    cut(value: boolean) {
      isOnline = !value
    },
    /** Somebody else changes an entry. */
    change(uuid: string, values: EntryValues): ListEntry {
      // Puts the change later than whatever the server did before.
      clock += 1000
      return updateEntry(step, { listId: 1, uuid, values })
    },
    create(uuid: string, values: EntryValues = {}): ListEntry {
      clock += 1000
      return createEntry(step, { listId: 1, uuid, values })
    },
    // The order of the steps is what tests rely on: connection, note, hold, refusal, carrying out,
    // loss of the answer.
    askAs:
      (uuid: string): Ask =>
      async (name, ...asked) => {
        // The connection is looked at a moment later, so a `cut` right after asking still hits
        // this request. Requests without a connection do not appear in `heard`.
        await Promise.resolve()
        if (!isOnline) throw new OfflineError()
        heard.push([name, ...asked])
        await held
        const refusal = refusals.shift()
        // Refused before anything is carried out or remembered, so the same request can succeed
        // next time.
        if (refusal) throw new TavrikError(refusal)
        // One save can ask several routes under the same uuid, so the route belongs to the key.
        const key = `${uuid} ${name}`
        if (!answered.has(key)) answered.set(key, answer(uuid, name, asked))
        // Comes after carrying out: the server has done the work, yet the store sees the same
        // error as without a connection.
        if (isLosingAnswers) throw new OfflineError()
        // A copy, as if sent over a network: the store cannot change the server's records through
        // it.
        return structuredClone(answered.get(key)?.()) as never
      },
  }
}
export type FakeServer = ReturnType<typeof openServer>

/** A disk that outlives its store. */
export function openDisk() {
  const kept = {
    actions: new Map<number, StoredAction>(),
    states: new Map<number, StoredState>(),
    changes: new Map<number, StoredChange>(),
  }
  // Counts the loads of this disk. The store that loaded last is the one that may write.
  let term = 0
  let isFull = false
  return {
    kept,
    /** The copy of the data. */
    data: openDataDisk(),
    fill(value: boolean) {
      isFull = value
    },
    open(): QueueStorage {
      // Stays 0 until `load`. On a disk that another store has loaded, writing before loading is
      // therefore refused.
      let own = 0
      return {
        async load() {
          // Takes the disk over: if one store loads as 1 and another as 2, the next write of the
          // first fails, since 1 < 2.
          own = ++term
          return structuredClone({
            actions: [...kept.actions.values()],
            states: [...kept.states.values()],
            changes: [...kept.changes.values()],
          })
        },
        async write(writes) {
          await Promise.resolve()
          // Checked after the pause, so a write is also refused when another store loaded while it
          // was under way.
          if (own < term) throw new ReplacedStoreError()
          // A number stands for a record to delete, an object for one to keep under its `number`.
          const records = (['actions', 'states', 'changes'] as const).flatMap(name =>
            (writes[name] ?? []).map(record => ({ name, record })),
          )
          // A full disk still lets records be deleted. One record to keep makes the whole write
          // fail, before any of it is applied.
          if (isFull && records.some(({ record }) => typeof record !== 'number'))
            throw new DOMException('Full', 'QuotaExceededError')
          for (const { name, record } of records) {
            if (typeof record === 'number') kept[name].delete(record)
            else (kept[name] as Map<number, unknown>).set(record.number, structuredClone(record))
          }
        },
      }
    },
  }
}

/** What a store has after its start. */
function fill(step: DataStep, server: FakeServer): void {
  step.set('CURRENT_USER', {}, server.user)
  step.set('WORKSPACES_WITH_LISTS', {}, [
    {
      id: 1,
      uuid: 'workspace',
      name: 'Home',
      resourceType: 'base',
      parentWorkspaceId: null,
      visibility: 0,
      lists: [aList()],
    },
  ])
  step.set('LIST_ELEMENTS', { listId: 1 }, Object.fromEntries(fields.map(field => [field.uuid, field])))
  step.set('LIST_SYNCHRONIZATION', { listId: 1 }, { listId: 1, wasSynchronizedAtLeastOnce: true })
  step.set('LIST_ENTRIES', { listId: 1 }, server.all() as never)
}

/** A store that has read everything from the server. Another one on the same disk is what a restart makes of it. */
export async function openStore({
  server = openServer(),
  disk = openDisk(),
  owner = 'mara' as string | null,
  read = fill,
} = {}) {
  const listeners = new Set<(state: ConnectionState) => void>()
  const end = new AbortController()
  const events: StoreEvent[] = []
  const emitEvent = (event: StoreEvent) => void events.push(event)
  const inMemoryDb = makeInMemoryDb({ emitEvent }, disk.data.open())
  const state = () => ({ onLine: server.isOnline(), status: server.isOnline() ? 200 : -1 })
  // What the store knows of the connection. After `cut` it still believes the old state until
  // `look` is called.
  let seen = state()
  const look = async () => {
    seen = state()
    for (const listener of listeners) listener(seen)
  }
  const synchronize = () => inMemoryDb.update(step => read(step, server))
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
    tavrikFetch: {
      // The uuid of the action becomes that of the request, by which the server recognises a
      // repetition. Captcha and quietness are ignored.
      forAction: ({ uuid }: { uuid: string }) => server.askAs(uuid),
      serverTime: () => new Date(),
      lastAnswerTime: () => undefined,
    },
    synchronization: {
      // What fails is tried again some time, and told to nobody here.
      eventuallySynchronizeListEntries: () => void synchronize().catch(() => {}),
      triggerBackgroundSynchronization: async () => {},
    },
    command: async () => null,
    emitEvent,
    ended: end.signal,
  } as unknown as Collaborators
  const handlers = makeHandlers(collaborators)
  const store = makeOptimisticState(collaborators, () => handlers)
  // The copy on the disk has to be read first, as the next line judges by it whether this is a
  // first start. After a restart the confirmed data is therefore that of the disk, not the
  // server's newest.
  await inMemoryDb.initialLoad
  if (!inMemoryDb.getData().get('CURRENT_USER', {})) await synchronize()
  await inMemoryDb.ensureListStateIsLoaded({ listId: 1 })
  // Comes last, when the data and the state of list 1 are loaded.
  await store.setOwner(owner)

  return {
    store,
    server,
    disk,
    events,
    inMemoryDb,
    synchronize,
    look,
    // The new uuid is set after action and options, so dispatching the same action twice makes two
    // actions.
    dispatch: (action: AnyAction, options: DispatchOptions = {}) =>
      store.dispatch({ ...action, ...options, uuid: createUUID() } as unknown as DispatchedAction),
    entry: (uuid: string) => store.getData().get('LIST_ENTRY', { listId: 1, uuid }),
    confirmed: () => inMemoryDb.getData(),
    /** What people must see: all that is queued, applied anew, one after the other. */
    workOut(): DataState {
      // Starts from the confirmed data and should agree with what the store shows.
      let state = inMemoryDb.getData()
      for (const action of store.getQueue()) {
        const handler = handlers.get(action.action) as AnyHandler
        try {
          // Whether an action can be shown is asked of the state that the earlier ones led to. If
          // it throws, nothing is assigned and the next one goes on from the state before.
          state = state.change(
            step => canBeShown(handler, step, action) && handler.optimistic?.(step, actedOf(action)),
          ).state
        } catch {
          // It changes nothing.
        }
      }
      return state
    },
    whenIdle: () =>
      new Promise<void>(resolve => {
        // `look` is first called below, when `stop` is already set.
        const stop = store.onQueueChange(look)
        function look() {
          if (!store.isQueueEmpty()) return
          stop()
          // The disk hears of it right after.
          setTimeout(resolve)
        }
        // A queue that is empty from the start may bring no change to listen for, so it is looked
        // at once directly.
        look()
      }),
    // Aborts the signal that the store was given as `ended`; disk and server stay usable for
    // another one.
    end: () => end.abort(),
  }
}
