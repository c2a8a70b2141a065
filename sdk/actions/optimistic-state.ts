/**
 * Every change that people make comes in here: it is shown at once, kept on this device, sent when that is possible, and
 * replaced by the server's answer.
 *
 * Always true: what `dispatch` has answered for is on this device or on the server, until somebody drops it.
 */
import { isEqual } from 'es-toolkit'
import { TavrikError } from '#shared/errors'
import type { Collaborators, OptimisticState } from '../interfaces'
import { makeAnswers } from './answers'
import { ensureStatesAreLoaded, makeDispatch } from './dispatch'
import { makeFlush } from './flush'
import { type AnyHandler, type Handlers, makeHandlers } from './handlers'
import { makeQueue } from './queue'
import { refreshList } from './refresh-list'
import { makeView } from './view'

export function makeOptimisticState(collaborators: Collaborators, findHandlers: (collaborators: Collaborators) => Handlers = makeHandlers): OptimisticState {
  const { inMemoryDb, connectionChecker, queueStorage } = collaborators
  let handlers: Handlers | undefined
  let tellOwner = () => {}
  const ownerIsKnown = new Promise<void>(resolve => {
    tellOwner = resolve
  })

  const queue = makeQueue(queueStorage)
  const answers = makeAnswers()
  const view = makeView(inMemoryDb, getHandler)
  const flush = makeFlush(collaborators, { queue, view, answers, getHandler, drop })
  const dispatch = makeDispatch(collaborators, { queue, view, answers, flush, getHandler, ownerIsKnown })

  /** Only now, since handlers may want to have parts that want to have this one. */
  function getHandler(name: string): AnyHandler {
    handlers ??= findHandlers(collaborators)
    const handler = handlers.get(name)
    if (!handler) throw new TavrikError('NOT_FOUND', `Nobody carries out ${name}`)
    return handler
  }

  async function start(): Promise<void> {
    await inMemoryDb.initialLoad.catch(error => console.error('The data on this device could not be read', error))
    await queue.load()
    // Guests have nobody to be told.
    if (!inMemoryDb.getData().get('ACCESS_TOKEN', {})) tellOwner()
    let wasOnline = connectionChecker.isOnline()
    connectionChecker.onConnectionChanged(({ onLine }) => {
      if (onLine && !wasOnline) void clearOfflineErrors().then(flush.start)
      wasOnline = onLine
    })
  }
  const initialLoad = start()
  initialLoad.catch(error => console.error('The queue could not be read', error))

  async function setOwner(owner: string | null): Promise<void> {
    flush.changeOwner(owner ?? '')
    await initialLoad
    const former = queue.getAll()
    queue.setOwner(owner ?? '')
    view.remove(former.map(({ uuid }) => uuid))
    for (const { uuid } of former) answers.reject(uuid, new TavrikError('UNAUTHENTICATED'))
    await Promise.all(queue.getAll().map(action => ensureStatesAreLoaded(inMemoryDb, action)))
    for (const action of queue.getAll()) view.add(action)
    tellOwner()
    if (owner !== null) flush.start()
  }

  async function clearOfflineErrors(): Promise<void> {
    const offline = new TavrikError('NOT_AVAILABLE_OFFLINE').toRecord().code
    const waiting = queue.getAll().filter(({ error }) => error?.code === offline)
    if (waiting.length) await queue.update(waiting.map(action => ({ ...action, error: null, attemptCount: 0 })))
  }

  async function drop(uuids: readonly string[], error: unknown): Promise<void> {
    const dropped = uuids.flatMap(uuid => queue.find(uuid) ?? [])
    await queue.remove(uuids)
    view.remove(uuids)
    for (const action of dropped) {
      // The server may have it all the same.
      if (action.wasSent) refreshList(collaborators, action)
      answers.reject(action.uuid, error)
    }
  }

  return {
    initialLoad,
    getData: view.getData,
    onChange: view.onChange,
    dispatch,
    onQueueChange: queue.onChange,
    getQueue: queue.getAll,
    isQueueEmpty: () => queue.getAll().length === 0,
    isActionQueuedFor: ({ resource, identifiers }) => queue.getAll().some(action => action.resource === resource && isEqual(action.identifiers, identifiers)),
    async retryAction({ uuid }) {
      const action = queue.find(uuid)
      if (action) await queue.update([{ ...action, error: null, attemptCount: 0 }])
      flush.start()
      return null
    },
    async dropAction({ uuid }) {
      const action = queue.find(uuid)
      if (action) await drop([uuid], action.error ? TavrikError.from(action.error) : new TavrikError('BAD_REQUEST', 'The change was dropped'))
      flush.start()
      return null
    },
    setOwner,
    async clearQueue() {
      await drop(
        queue.getAll().map(({ uuid }) => uuid),
        new TavrikError('UNAUTHENTICATED'),
      )
    },
    revertAction: notYet,
    beginTransaction: notYet,
    commitTransaction: notYet,
    rollbackTransaction: notYet,
    getActionErrorDetails: notYet,
  }
}

function notYet(): never {
  throw new TavrikError('NOT_FOUND', 'This is being built')
}
