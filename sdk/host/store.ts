/**
 * The store of this origin: its parts, and what can be asked of it. It comes in two steps: the entrance, which knows
 * who is signed in and signs in, and the areas, as soon as somebody is or a request needs them.
 *
 * Always true: without the areas no queued change is shown, sent or given up, and nobody new is signed in.
 */
import { checked } from '#contract/check'
import { findCommand, findLoader } from '#contract/define'
import type { StoreEvent, StoreRequest, WorkerErrorType } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import type { Descriptions } from '#shared/utils/validate'
import type { StoreSettings } from '../interfaces'
import { assemble } from './assemble'
import { broadcast } from './broadcasts'
import { eventsOf } from './changes'
import { makeEntrance } from './entrance'
import { makeHeadStart } from './head-start'
import { ownerOf } from './owner'
import firstParts from './parts'

declare module '../interfaces' {
  interface Collaborators {
    /** Rejects as not available offline where their file did not come. */
    loadAreas(): Promise<void>
    /** For a file of the store that did not come: rejects as not available offline. */
    failToLoad(error: unknown): never
    /**
     * What nobody has asked for waits for this: at first, connection and processor belong to the screen that is
     * opening.
     */
    afterHeadStart(): Promise<void>
    /** Whether the page still loads its first screen. */
    noteScreen(screen: { isLoading: boolean }): void
    /** For the next step of a copy: settles when no page waits for an answer, or after a second. */
    letPagesGoFirst(): Promise<void>
  }
}

type Run = (...given: unknown[]) => unknown

export interface Store {
  answer(request: StoreRequest): Promise<unknown>
  /** What a page has to know when it comes. */
  getState(): Promise<StoreEvent[]>
  /** Another store took over. */
  end(): void
}

/** Of these the next page hears by itself, or they concern nobody any more. */
const passing: ReadonlySet<WorkerErrorType> = new Set<WorkerErrorType>([
  'DOCUMENT_SYNC_ERROR',
  'INDEXED_DB_INVALID_STATE',
  'QUOTA_EXCEEDED',
  'SHARED_WORKER_ALIVE_REQUEST_FAILED',
  'SOCKET_ERROR',
])

/** In milliseconds: a file that the server does not have is not asked for without a pause. */
const pauseAfterFailure = 3000

/**
 * `emitEvent` answers false where no page heard it: a thread outlives its last page for a while, and sends what waited.
 * `onSpent`: the areas did not come, and the server answers again. Browsers ask for a script once a thread, so it takes
 * a new one.
 */
export function makeStore(
  settings: StoreSettings,
  emitEvent: (event: StoreEvent) => unknown,
  onSpent = () => {},
  parts = firstParts,
): Store {
  const end = new AbortController()
  const { answering, noteScreen, afterHeadStart, letPagesGoFirst } = makeHeadStart(end.signal)
  const collaborators = assemble(parts, {
    settings,
    emitEvent: event => {
      if (end.signal.aborted || emitEvent(event) !== false) return
      if (event.name === 'workerError' && !passing.has(event.workerErrorType)) keepUnheard(event)
    },
    command: (name, params) => command(name, params) as never,
    loadAreas,
    failToLoad,
    noteScreen,
    afterHeadStart,
    letPagesGoFirst,
    ended: end.signal,
  })
  const { inMemoryDb, optimisticState, connectionChecker, tavrikFetch } = collaborators
  let offers = makeEntrance(collaborators)
  let areas: Promise<void> | undefined
  /** Then no request waits for even a moment: they are carried out in the order in which they came. */
  let hasAreas = false

  function keepUnheard({ workerErrorType, data }: StoreEvent & { name: 'workerError' }): void {
    const error = { workerErrorType, data }
    inMemoryDb
      .update(step => step.set('UNHEARD_ERRORS', {}, [...(step.get('UNHEARD_ERRORS', {}) ?? []), error]))
      .catch(console.error)
  }
  function takeUnheard(): StoreEvent[] {
    const unheard = inMemoryDb.getData().get('UNHEARD_ERRORS', {}) ?? []
    if (unheard.length) inMemoryDb.update(step => step.set('UNHEARD_ERRORS', {}, [])).catch(console.error)
    return unheard.map(error => ({ name: 'workerError', ...error }))
  }

  function loadAreas(): Promise<void> {
    areas ??= import('./areas').then(({ addAreas }) => {
      offers = addAreas(collaborators)
      hasAreas = true
      started.then(listen, () => {})
    }, failToLoad)
    return areas
  }

  function failToLoad(error: unknown): never {
    console.error('A file of the store did not load', error)
    setTimeout(() => {
      connectionChecker.onConnectionChanged(({ onLine }) => onLine && onSpent())
      void connectionChecker.checkConnection()
    }, pauseAfterFailure)
    throw new TavrikError('NOT_AVAILABLE_OFFLINE')
  }

  function listen(): void {
    collaborators.SocketService.startup()
    // The connection may have been quicker than the device.
    collaborators.SocketService.joinRoomsForMe()
  }

  const findLoad = (resource: string, name: string) => own<Run>(own(offers.loaders, resource), name)
  const findRun = (name: string) => own<Run>(offers.commands, name)

  async function load({
    resource,
    function: name,
    identifiers,
    params,
  }: StoreRequest & { type: 'loadRequest' }): Promise<unknown> {
    if (!findLoad(resource, name)) await loadAreas()
    const run = findLoad(resource, name)
    const description = findLoader(resource, name)
    if (!run || !description) throw missing(name)
    return run(checked(identifiers, description.identifiers), checkedIfDescribed(params, description.params))
  }

  async function command(name: string, params: unknown, uuid?: string): Promise<unknown> {
    if (!findRun(name)) await loadAreas()
    const run = findRun(name)
    const description = findCommand(name)
    if (!run || !description) throw missing(name)
    const given = checkedIfDescribed(params, description.params)
    return uuid ? tavrikFetch.runCommand(uuid, () => run(given)) : run(given)
  }

  async function start(): Promise<void> {
    // What can't be read is told where that is noticed. People can go on with the rest.
    await optimisticState.initialLoad.catch(() => {})
    const user = inMemoryDb.getData().get('CURRENT_USER', {})
    try {
      if (user) await loadAreas()
      await optimisticState.setOwner(user ? ownerOf(user, settings) : null)
    } catch (error) {
      if (TavrikError.from(error).key !== 'NOT_AVAILABLE_OFFLINE') throw error
      // The user's queue stays where it is. Pages still learn who it is, and each screen says that it can't be loaded.
    }
  }

  optimisticState.onChange((changes, origin) => {
    for (const event of eventsOf(changes, origin, listId => inMemoryDb.isListAvailableOffline({ listId })))
      collaborators.emitEvent(event)
  })
  optimisticState.onQueueChange(change => collaborators.emitEvent({ name: 'queueChanged', ...change }))
  const started = start()

  async function answer(request: StoreRequest): Promise<unknown> {
    // A page that opens with a token will need them: they come while the device is read.
    if (request.type === 'commandRequest' && request.function === 'loginViaToken') loadAreas().catch(() => {})
    await started
    if (request.type === 'loadRequest') return load(request)
    if (request.type === 'commandRequest') return command(request.function, request.params, request.uuid)
    if (!hasAreas) await loadAreas()
    if (request.type !== 'dispatchRequest') return broadcast(tavrikFetch, request, request.message)
    const { params, userUuid } = request
    return optimisticState.dispatch(params, userUuid && ownerOf({ uuid: userUuid }, settings))
  }

  return {
    answer: request => answering(answer(request)),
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
        ...takeUnheard(),
      ]
    },
    end: () => end.abort(),
  }
}

/** The name comes from outside: what every object has is not meant. */
const own = <T = object>(table: object | undefined, name: string) =>
  table && Object.hasOwn(table, name) ? (Reflect.get(table, name) as T) : undefined
const missing = (name: string) => new TavrikError('NOT_FOUND', `This function does not exist: ${name}`)
const checkedIfDescribed = (params: unknown, descriptions: Descriptions | undefined) =>
  descriptions ? checked(params, descriptions) : params
