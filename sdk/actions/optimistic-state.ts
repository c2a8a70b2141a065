/**
 * Every change that people make comes in here: it is shown at once, kept on this device, sent when that is possible,
 * and replaced by the server's answer.
 *
 * Always true: what `dispatch` has answered for is on this device or on the server, until somebody drops it.
 */
import { isEqual, omit } from 'es-toolkit'
import type { QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import { isQuotaExceededError } from '#shared/errors/quota-exceeded'
import type { Collaborators, OptimisticState } from '../interfaces'
import { ReplacedStoreError } from '../storage/offline-database'
import { isReachable } from '../transport/connection-checker'
import { makeAnswers } from './answers'
import { makeChanges } from './changes'
import { makeDispatch } from './dispatch'
import { withoutDroppedBase } from './dropped-base'
import { ensureStatesAreLoaded } from './ensure-states'
import { explainFailure, findWhetherEntryIsGone } from './error-details'
import { makeFlush } from './flush'
import { type AnyHandler, actedOf, type Handlers, nobody } from './handlers'
import { makeView } from './optimistic-view'
import { makeQueue } from './queue'
import { refreshAfter } from './refresh'
import { secretsFrom } from './secrets'
import { findDroppedWith, findTogether, makeTransactions } from './transactions'
import { makeUndo } from './undo'

const maxSentAgain = 4
/** Each pause is twice as long as the one before. */
const firstPauseMs = 5000

export function makeOptimisticState(
  collaborators: Collaborators,
  findHandlers: (collaborators: Collaborators) => Handlers,
): OptimisticState {
  const { inMemoryDb, connectionChecker, queueStorage, emitEvent } = collaborators
  let handlers: Handlers | undefined
  let tellOwner = () => {}
  /** The last change that is coming in. The first one waits until it is known whose they are. */
  let turn: Promise<unknown> = new Promise<void>(resolve => {
    tellOwner = resolve
  })

  const queue = makeQueue(queueStorage, tellNotKept)
  const changes = makeChanges()
  const answers = makeAnswers()
  const view = makeView(inMemoryDb, getHandler)
  const joinRun: Handlers['joinRun'] = (...given) => getHandlers().joinRun(...given)
  const flush = makeFlush(collaborators, {
    queue,
    changes,
    view,
    answers,
    getHandler,
    joinRun,
    findNotices: (...given) => getHandlers().findNotices(...given),
    drop: dropTogether,
    dropThese: drop,
  })
  const transactions = makeTransactions({ emitEvent, queue, answers, flush, drop, whenEntered: () => turn })
  const dispatch = makeDispatch(collaborators, {
    queue,
    changes,
    view,
    answers,
    transactions,
    flush,
    drop,
    loadHandlers,
    getHandler,
    describeChange: (...given) => getHandlers().describeChange(...given),
    inTurn,
  })
  const revertAction = makeUndo({ changes, queue, flush, transactions, dispatch, drop })

  /** Found late, since handlers may need parts that need this one. */
  function getHandlers(): Handlers {
    handlers ??= findHandlers(collaborators)
    return handlers
  }
  function loadHandlers(): Promise<void> {
    return getHandlers().load()
  }
  function getHandler(name: string): AnyHandler {
    return getHandlers().get(name) ?? nobody
  }

  function inTurn<T>(enter: () => Promise<T>): Promise<T> {
    const entering = turn.then(enter)
    turn = entering.catch(() => {})
    return entering
  }

  /**
   * Few callers wait for a change: without this it would leave the screen without a word. Pages ask the next store by
   * themselves.
   */
  function tellNotKept(error: unknown): void {
    if (error instanceof ReplacedStoreError) return
    collaborators.emitEvent({
      name: 'workerError',
      workerErrorType: isQuotaExceededError(error) ? 'QUOTA_EXCEEDED' : 'INDEXED_DB_INVALID_STATE',
    })
  }

  /** Takes them out of the queue, and their changes back. `redoneBy`: the one that brings them all back. */
  async function drop(actions: readonly QueuedAction[], error: unknown, redoneBy?: string): Promise<void> {
    const uuids = actions.map(({ uuid }) => uuid)
    const rebased = withoutDroppedBase(queue.getAll(), actions).filter(
      ({ uuid, wasSent }) => !wasSent && !flush.isRunning(uuid),
    )
    const removed = queue.remove(uuids, changes.noteDropped(actions, redoneBy))
    for (const action of rebased) view.replace(action)
    view.remove(uuids)
    const updated = queue.update(rebased)
    // The server may have carried them out all the same.
    const sent = actions.filter(({ wasSent }) => wasSent)
    refreshAfter(collaborators, sent)
    for (const uuid of uuids) answers.reject(uuid, error)
    await Promise.all([removed, updated])
    flush.start()
  }
  async function dropTogether(uuid: string, error: unknown): Promise<void> {
    const action = queue.find(uuid)
    if (action) await drop(findDroppedWith(queue, action), error)
  }

  /** Since when the last request of a change is lost, and how often it went out again by itself. */
  const lost = new Map<string, { since: number; count: number }>()

  async function start(): Promise<void> {
    // The rules for dates need it, and some browsers have none.
    if (!('Temporal' in globalThis)) await import('temporal-polyfill/global')
    await inMemoryDb.initialLoad.catch(error => console.error('The data on this device could not be read', error))
    changes.load(await queue.load())
    // Guests have nobody to be told of.
    if (!inMemoryDb.getData().get('ACCESS_TOKEN', {})) tellOwner()
    let wasOnline = connectionChecker.isOnline()
    connectionChecker.onConnectionChanged(({ onLine }) => {
      if (onLine && (!wasOnline || isTimeToSendLost())) void sendAll()
      wasOnline = onLine
    })
  }
  const initialLoad = start()
  initialLoad.catch(() => {})

  const findFailedOffline = () => {
    const { code } = new TavrikError('NOT_AVAILABLE_OFFLINE').toRecord()
    return queue.getAll().filter(({ error }) => error?.code === code)
  }

  /**
   * On a bad line the requests of a change can get lost although the server answers others. Such a change goes out again by
   * itself a few times: it holds back all that come after it, and the phone may be in a pocket.
   */
  function isTimeToSendLost(): boolean {
    const now = Date.now()
    const due = findFailedOffline().filter(({ uuid }) => {
      const { since, count } = lost.get(uuid) ?? { since: now, count: 0 }
      const isDue = count < maxSentAgain && now - since >= firstPauseMs * 2 ** count
      lost.set(uuid, isDue ? { since: now, count: count + 1 } : { since, count })
      return isDue
    })
    return due.length > 0
  }

  /** What failed for want of a connection only goes out as well. */
  async function sendAll(): Promise<void> {
    const failed = connectionChecker.isOnline() ? findFailedOffline() : []
    if (failed.length) await queue.update(failed.map(action => ({ ...action, error: null, attemptCount: 0 })))
    flush.start()
  }

  /** They hold what stood in lists before. Those of what still waits to be sent stay with it. */
  async function forgetChanges(stayingOwner?: string): Promise<void> {
    const waiting = queue.getEverybodysUuids()
    const gone = changes.forget(({ uuid, owner }) => owner !== stayingOwner && !waiting.has(uuid))
    if (gone.length)
      await queueStorage.write({ changes: gone }).catch(error => console.error('The queue could not be written', error))
  }

  /** Whoever waits for these is not served any more. */
  function sendAway(actions: readonly QueuedAction[]): void {
    for (const { uuid } of actions) answers.reject(uuid, new TavrikError('UNAUTHENTICATED'))
  }

  /** Whoever signs in again is nobody for a moment: until it is known who comes, callers go on waiting. */
  let currentOwner = ''
  let leftWaiting: { owner: string; actions: readonly QueuedAction[] } | undefined
  function sendAwayOthers(former: readonly QueuedAction[], next: string): void {
    leftWaiting = former.length ? { owner: currentOwner, actions: former } : leftWaiting
    currentOwner = next
    if (!leftWaiting || next === '') return
    if (leftWaiting.owner !== next) sendAway(leftWaiting.actions)
    leftWaiting = undefined
  }

  return {
    initialLoad,
    getData: view.getData,
    onChange: view.onChange,
    dispatch,
    onQueueChange: queue.onChange,
    getQueue: queue.getAll,
    isQueueEmpty: () => queue.getAll().length === 0,
    isActionQueuedFor: ({ resource, identifiers }) =>
      queue.getAll().some(action => action.resource === resource && isEqual(action.identifiers, identifiers)),
    async retryAction({ uuid, secrets }) {
      const action = queue.find(uuid)
      if (secrets) queue.giveSecrets(uuid, secretsFrom(secrets))
      const isComplete = secrets || !action?.missingSecrets
      // Together with others it is sent again with all of them.
      const others = action ? findTogether(queue, action).filter(other => other !== action) : []
      if (action && isComplete)
        await queue.update([
          { ...omit(action, ['missingSecrets']), error: null, attemptCount: 0 },
          ...others.map(other => ({ ...other, error: null, attemptCount: 0 })),
        ])
      await isReachable(connectionChecker)
      flush.start()
      return null
    },
    async amendAction({ uuid, payload }) {
      const action = queue.find(uuid)
      if (!action || action.wasSent || flush.isRunning(uuid)) return false
      const amended = { ...action, payload } as unknown as QueuedAction
      view.replace(amended)
      await queue.update([amended])
      return true
    },
    async dropAction({ uuid }) {
      const error = queue.find(uuid)?.error ?? new TavrikError('BAD_REQUEST', 'The change was dropped.').toRecord()
      await dropTogether(uuid, TavrikError.from({ ...error, isDecided: true }))
      return null
    },
    async letActionWait({ uuid }) {
      answers.reject(
        uuid,
        TavrikError.from({ ...new TavrikError('NOT_AVAILABLE_OFFLINE').toRecord(), isDecided: true }),
      )
      return null
    },
    revertAction,
    beginTransaction: transactions.beginTransaction,
    commitTransaction: transactions.commitTransaction,
    rollbackTransaction: transactions.rollbackTransaction,
    async getActionErrorDetails({ uuid }) {
      const action = queue.find(uuid)
      const others = action ? findDroppedWith(queue, action).filter(other => other !== action) : []
      const typed = action && (await getHandler(action.action).readTyped?.(actedOf(action)))
      const details = {
        ...explainFailure(action, view.getData(), getHandler),
        ...(typed && { typed }),
        ...(others.length && { droppedWith: others.map(other => other.uuid) }),
      }
      const isEntryGone = !details.isListGone && (await findWhetherEntryIsGone(collaborators, action))
      return isEntryGone ? { ...details, isEntryGone } : details
    },
    async setOwner(owner) {
      flush.changeOwner(owner ?? '')
      await initialLoad
      // Those of other people stay where they are: whoever only signs in needs no handlers.
      if (queue.hasAnyOf(owner ?? '')) await loadHandlers()
      const former = queue.getAll()
      queue.setOwner(owner ?? '')
      changes.setOwner(owner ?? '')
      view.clear()
      sendAwayOthers(former, owner ?? '')
      for (const action of queue.getAll()) view.add(action)
      tellOwner()
      // The view takes the lists in as they come.
      void ensureStatesAreLoaded(
        inMemoryDb,
        queue.getAll().map(({ identifiers }) => identifiers),
      ).then(sendAll)
      if (owner) await forgetChanges(owner)
    },
    async forgetChanges() {
      // Nobody comes back to wait for them.
      sendAway(leftWaiting?.actions ?? [])
      leftWaiting = undefined
      await forgetChanges()
    },
    async clearQueue() {
      const all = queue.getAll()
      view.clear()
      sendAway(all)
      await queue.remove(
        all.map(({ uuid }) => uuid),
        changes.noteDropped(all),
      )
    },
  }
}
