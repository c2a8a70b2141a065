/**
 * A store with all its parts outside of a browser. What a browser keeps is played by a disk that outlives the store.
 */
import 'temporal-polyfill/global'
import { onTestFinished, vi } from 'vitest'
import { WebSocket } from 'ws'
import { checked } from '#contract/check'
import {
  findLoader,
  type LoadedOf,
  type LoadedResource,
  type LoaderDescription,
  type LoaderName,
  type LoadIdentifiersOf,
  type LoadParamsOf,
} from '#contract/define'
import type { StoreEvent } from '#contract/store'
import { addAreas } from '../host/areas'
import { assemble } from '../host/assemble'
import { eventsOf } from '../host/changes'
import { ownerOf } from '../host/owner'
import firstParts from '../host/parts'
import type { Collaborators, PartFactories } from '../interfaces'
import { makeInMemoryDb } from '../storage/in-memory-db'
import { openDisk } from '../storage/testing'
import { makeSynchronization } from './synchronization'

/** Browsers throw no error where nobody listens for it. */
class QuietWebSocket extends WebSocket {
  constructor(address: string) {
    super(address)
    this.on('error', () => {})
  }
}

interface Options {
  url: string
  /** Guests have none. */
  token?: string
  disk?: ReturnType<typeof openDisk>
  /** So many entries come at a time. */
  pageLength?: number
  /** In the place of the real ones. */
  parts?: PartFactories
  /** Hears what pages would. */
  onEvent?(event: StoreEvent): void
}

export async function openStore({ url, token, disk = openDisk(), pageLength, parts: given, onEvent }: Options) {
  vi.stubGlobal('WebSocket', QuietWebSocket)
  const events: StoreEvent[] = []
  const end = new AbortController()
  // Its socket would come back again and again during the tests after this one.
  onTestFinished(() => end.abort())
  const makers: PartFactories = {
    ...firstParts,
    inMemoryDb: collaborators => makeInMemoryDb(collaborators, disk.open()),
    synchronization: collaborators => makeSynchronization(collaborators, pageLength),
    queueStorage: () => ({ load: async () => ({ actions: [], states: [], changes: [] }), write: async () => {} }),
    ...given,
  }
  const store: Collaborators = assemble(makers, {
    settings: { serverUrl: url, appType: 'base', clientVersion: '1', pretendToBeOffline: false },
    emitEvent(event) {
      events.push(event)
      onEvent?.(event)
    },
    command: async (name, params) => (commands[name] as (given: unknown) => never)(params),
    loadAreas: async () => {},
    noteScreen: () => {},
    afterHeadStart: async () => {},
    letPagesGoFirst: async () => {},
    ended: end.signal,
  })
  const { commands, loaders } = addAreas(store)
  const isKept = (listId: number) => store.inMemoryDb.isListAvailableOffline({ listId })
  store.optimisticState.onChange((changes, origin) => eventsOf(changes, origin, isKept).forEach(store.emitEvent))
  await store.optimisticState.initialLoad
  const user = store.inMemoryDb.getData().get('CURRENT_USER', {})
  if (user) {
    await store.optimisticState.setOwner(ownerOf(user, store.settings))
    store.SocketService.startup()
  }
  if (token) await store.command('loginViaToken', { token })

  return {
    ...store,
    loaders,
    /** As a page asks: checked, with the defaults filled in. */
    async load<R extends LoadedResource, Name extends LoaderName<R>>(
      resource: R,
      name: Name,
      identifiers: LoadIdentifiersOf<R, Name>,
      params?: LoadParamsOf<R, Name>,
    ): Promise<LoadedOf<R, Name>> {
      const described = findLoader(resource, name) as LoaderDescription
      const run = (loaders as Record<string, Record<string, (...given: unknown[]) => never>>)[resource]?.[name]
      if (!run) throw new Error(`Nobody loads ${resource}.${name}`)
      return run(
        checked(identifiers, described.identifiers),
        described.params ? checked(params, described.params) : params,
      )
    },
    events,
    disk,
    /** It is gone from one moment to the next. */
    end: () => end.abort(),
  }
}
export type OpenedStore = Awaited<ReturnType<typeof openStore>>
