/**
 * The store of this origin: its parts, and what can be asked of it. Loaders, commands and what follows from socket messages
 * lie in files of any folder here, and are found by how these end.
 */
import '#contract/all'
import { checked } from '#contract/check'
import { findCommand, findLoader } from '#contract/define'
import type { StoreEvent, StoreRequest } from '#contract/store'
import { TavrikError } from '#shared/errors'
import type { Descriptions } from '#shared/validate'
import type { Collaborators, CommandTable, Loaders, Parts, Settings, SocketEventName, SocketHandlers } from '../interfaces'
import { assemble } from './assemble'
import { broadcast } from './broadcasts'
import { eventsOf } from './changes'
import { joinLoaders } from './join-loaders'
import { ownerOf } from './owner'

type Made<T> = Record<string, (collaborators: Collaborators) => T>

const partFiles = import.meta.glob<Parts>('../*/parts.ts', { eager: true, import: 'default' })
const loaderFiles: Made<Loaders> = import.meta.glob('../*/*.loaders.ts', { eager: true, import: 'default' })
const commandFiles: Made<CommandTable> = import.meta.glob('../*/*.commands.ts', { eager: true, import: 'default' })
const socketFiles: Made<SocketHandlers> = import.meta.glob('../*/*.sockets.ts', { eager: true, import: 'default' })

type Functions = Record<string, (...given: unknown[]) => unknown>

export interface Store {
  answer(request: StoreRequest): Promise<unknown>
  /** What a page has to know when it comes. */
  getState(): Promise<StoreEvent[]>
  /** Another store took over. */
  end(): void
}

export function makeStore(settings: Settings, emitEvent: Collaborators['emitEvent']): Store {
  const end = new AbortController()
  const collaborators = assemble(Object.assign({}, ...Object.values(partFiles)), {
    settings,
    emitEvent: event => {
      if (!end.signal.aborted) emitEvent(event)
    },
    command: (name, params) => command(name, params) as never,
    ended: end.signal,
  })
  const make = <T extends object>(files: Made<T>): T => Object.assign({}, ...Object.values(files).map(each => each(collaborators)))
  const loaders = joinLoaders(Object.values(loaderFiles).map(each => each(collaborators))) as Record<string, Functions>
  const commands = make(commandFiles) as Functions
  const { inMemoryDb, optimisticState, connectionChecker, SocketService, tavrikFetch } = collaborators

  async function load({ resource, function: name, identifiers, params }: StoreRequest & { type: 'loadRequest' }): Promise<unknown> {
    const run = Object.hasOwn(loaders, resource) && own(loaders[resource] as Functions, name)
    const description = findLoader(resource, name)
    if (!run || !description) throw missing(name)
    return run(checked(identifiers, description.identifiers), checkedIfDescribed(params, description.params))
  }

  async function command(name: string, params: unknown): Promise<unknown> {
    const run = own(commands, name)
    const description = findCommand(name)
    if (!run || !description) throw missing(name)
    return run(checkedIfDescribed(params, description.params))
  }

  async function start(): Promise<void> {
    // What can't be read is told where that is noticed. People can go on with the rest.
    await optimisticState.initialLoad.catch(() => {})
    const user = inMemoryDb.getData().get('CURRENT_USER', {})
    await optimisticState.setOwner(user ? ownerOf(user, settings) : null)
    SocketService.startup()
    // The connection may have been quicker than the device.
    SocketService.joinRoomsForMe()
  }

  optimisticState.onChange((changes, origin) => {
    for (const event of eventsOf(changes, origin, listId => inMemoryDb.isListAvailableOffline({ listId }))) collaborators.emitEvent(event)
  })
  optimisticState.onQueueChange(change => collaborators.emitEvent({ name: 'queueChanged', ...change }))
  for (const files of Object.values(socketFiles)) {
    for (const [name, follow] of Object.entries(files(collaborators))) SocketService.on(name as SocketEventName, follow as () => void)
  }
  const started = start()

  return {
    async answer(request) {
      await started
      if (request.type === 'dispatchRequest') return optimisticState.dispatch(request.params)
      if (request.type === 'loadRequest') return load(request)
      if (request.type === 'commandRequest') return command(request.function, request.params)
      return broadcast(tavrikFetch, request, request.message)
    },
    async getState() {
      await started
      const told = (resource: 'ACCESS_TOKEN' | 'CURRENT_USER'): StoreEvent => ({
        name: 'resourceChanged',
        resource,
        identifiers: {},
        changes: { changed: optimisticState.getData().get(resource, {}) ?? null },
      })
      return [
        { name: 'onlineStatusChanged', ...connectionChecker.getConnection() },
        { name: 'queueChanged', queue: optimisticState.getQueue() },
        told('ACCESS_TOKEN'),
        told('CURRENT_USER'),
      ]
    },
    end: () => end.abort(),
  }
}

/** The name comes from outside: what every object has is not meant. */
const own = (functions: Functions, name: string) => (Object.hasOwn(functions, name) ? functions[name] : undefined)
const missing = (name: string) => new TavrikError('NOT_FOUND', `This function does not exist: ${name}`)
const checkedIfDescribed = (params: unknown, descriptions: Descriptions | undefined) => (descriptions ? checked(params, descriptions) : params)
