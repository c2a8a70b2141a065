/** The store for tests of screens: loaders, handlers and queue are the real ones, device and server are in memory. */
import 'temporal-polyfill/global'
import type { StoreEvent } from '#contract/store'
import { openDisk } from '../actions/testing'
import firstParts from '../host/parts'
import { makeStore, type Store } from '../host/store'
import type {
  Ask,
  Collaborators,
  ConnectionState,
  DataStep,
  PartFactories,
  Synchronization,
  TavrikFetch,
} from '../interfaces'
import { makeInMemoryDb } from '../storage/in-memory-db'
import { type AgreeingServer, makeAgreeingServer } from './agreeing-server'

export interface MemoryStore {
  store: Store
  server: AgreeingServer
  /** The device keeps no change any more, until this is called with false. */
  fillDisk(isFull: boolean): void
}

/** `fill` writes what the device holds when the store starts. */
export async function openMemoryStore(
  fill: (step: DataStep) => void,
  emitEvent: (event: StoreEvent) => void,
): Promise<MemoryStore> {
  const disk = openDisk()
  await makeInMemoryDb({ emitEvent() {} }, disk.data.open()).update(fill, { forcePersist: true })

  const listeners = new Set<(state: ConnectionState) => void>()
  function tellConnection(state: ConnectionState): void {
    emitEvent({ name: 'onlineStatusChanged', ...state })
    for (const listener of listeners) listener(state)
  }
  let server!: ReturnType<typeof makeAgreeingServer>

  const parts: PartFactories = {
    ...firstParts,
    // The first part that every store needs.
    inMemoryDb(collaborators) {
      server = makeAgreeingServer(collaborators, tellConnection)
      return makeInMemoryDb(collaborators, disk.data.open())
    },
    queueStorage: () => disk.open(),
    actionHandlers: () => server.handlers,
    tavrikFetch: () => fetchFrom(server.controls.ask),
    connectionChecker: () => ({
      isOnline: () => server.getConnection().onLine,
      getConnection: () => server.getConnection(),
      onConnectionChanged(listener) {
        listeners.add(listener)
        return () => listeners.delete(listener)
      },
      checkConnection: async () => {},
      noteAnswer() {},
    }),
    SocketService: () => silentSocket,
    synchronization: restingSynchronization,
  }
  const settings = {
    serverUrl: 'https://tavrik.example',
    appType: 'base',
    clientVersion: '1',
    pretendToBeOffline: false,
  }
  const store = makeStore(settings, emitEvent, () => {}, parts)
  await store.getState()
  // Else what happens elsewhere would find nothing in lists that no test has read yet.
  await server.loadAll()
  return { store, fillDisk: disk.fill, server: server.controls }
}

const fetchFrom = (ask: Ask): TavrikFetch =>
  Object.assign(((...asked: Parameters<Ask>) => ask(...asked)) as Ask, {
    forAction: () => ask,
    usePrefetched() {},
    inMessagePack: ask,
    withToken: () => ask,
    renewToken: (renew: (ask: Ask) => Promise<void>) => renew(ask),
    runCommand: <T>(_uuid: string | undefined, run: () => T) => run(),
    setLanguage() {},
    serverTime: () => new Date(),
    lastAnswerTime: () => undefined,
  })

/** Tests say what happens elsewhere through the server. */
const silentSocket: Collaborators['SocketService'] = {
  on: () => () => {},
  isOnline: () => true,
  write() {},
  joinRoomsForMe() {},
  requestRoom() {},
  releaseRoom() {},
  getSparkId: async () => undefined,
  startup() {},
  reconnect() {},
  close() {},
}

/** Nothing runs in the background: a list or workspace that is wanted on the device is there at once. */
function restingSynchronization({ inMemoryDb }: Collaborators): Synchronization {
  const keepList = ({ listId }: { listId: number }) =>
    inMemoryDb.update(step =>
      step.set('LIST_SYNCHRONIZATION', { listId }, { listId, wasSynchronizedAtLeastOnce: true }),
    )
  const dropList = ({ listId }: { listId: number }) =>
    inMemoryDb.update(step => step.set('LIST_SYNCHRONIZATION', { listId }, null))
  const done = async () => {}
  return {
    getSyncStatus: () => ({ inProgress: false, current: [], todo: [], done: [], failed: [] }),
    createListSynchronization: keepList,
    deleteListSynchronization: dropList,
    deactivateListSynchronization: dropList,
    createWorkspaceSynchronization: ({ workspaceId }) =>
      inMemoryDb.update(step =>
        step.set('WORKSPACE_SYNCHRONIZATION', { workspaceId }, { workspaceId, wasSynchronizedAtLeastOnce: true }),
      ),
    deleteWorkspaceSynchronization: ({ workspaceId }) =>
      inMemoryDb.update(step => step.set('WORKSPACE_SYNCHRONIZATION', { workspaceId }, null)),
    resyncEntriesOfList: done,
    triggerListSynchronization: done,
    eventuallyTriggerListSynchronization: done,
    eventuallySynchronizeListEntries: done,
    triggerWorkspaceSynchronization: done,
    eventuallyTriggerWorkspaceSynchronization: done,
    eventuallySynchronizeListActivities: done,
    ensureSynchronizations: done,
    startBackgroundSynchronization: () => null,
    triggerBackgroundSynchronization: done,
    whenIdle: done,
  }
}
