/**
 * Sends what is queued: the highest priority first, in each the oldest first, one at a time. Only an action of higher
 * priority than all that are under way starts beside them. One that failed holds the later ones back, since they may build on it.
 */
import type { QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors'
import type { Ask, Collaborators } from '../interfaces'
import { ReplacedStoreError } from '../storage/offline-database'
import { OfflineError } from '../transport/tavrik-fetch'
import type { Answers } from './answers'
import { isRefusal, judgeFailure } from './failures'
import { type AnyHandler, actedOf } from './handlers'
import { isOpen, type Queue } from './queue'
import { refreshList } from './refresh-list'
import { takeSecrets, withSecrets } from './secrets'
import type { View } from './view'

export interface Flush {
  /** Sends whatever can be sent now. */
  start(): void
  isRunning(uuid: string): boolean
  /** Somebody else's changes are sent from now on. What is under way stays queued for its person. */
  changeOwner(owner: string): void
}

interface Parts {
  queue: Queue
  view: View
  answers: Answers
  getHandler(name: string): AnyHandler
  /** Takes these out of the queue, and their changes back. */
  drop(uuids: readonly string[], error: unknown): Promise<void>
}

export function makeFlush(collaborators: Collaborators, { queue, view, answers, getHandler, drop }: Parts): Flush {
  const { connectionChecker, inMemoryDb, tavrikFetch, ended } = collaborators
  const running = new Map<string, QueuedAction>()
  let session = { isGuest: true, isExpired: false }
  let isReplaced = false

  function findNext(): QueuedAction | undefined {
    const isOnline = connectionChecker.isOnline()
    let first: QueuedAction | undefined
    for (const action of queue.getAll()) {
      const isWaiting = isOpen(action) || (action.error && action.manualErrorHandling) || (action.availableOffline && !isOnline)
      if (!isWaiting && (!first || priorityOf(action) > priorityOf(first))) first = action
    }
    if (!first || first.error) return undefined
    for (const other of running.values()) if (priorityOf(other) >= priorityOf(first)) return undefined
    return first
  }

  function start(): void {
    if (session.isExpired || isReplaced || ended.aborted) return
    const action = findNext()
    if (!action) return
    running.set(action.uuid, action)
    void send(action)
      .catch(error => console.error('An action could not be sent', action.action, action.uuid, error))
      .finally(() => {
        running.delete(action.uuid)
        start()
      })
  }

  async function send(action: QueuedAction): Promise<void> {
    const own = session
    const isOver = () => session !== own || isReplaced || ended.aborted
    try {
      if (!connectionChecker.isOnline()) throw new OfflineError()
      if (action.attemptCount > 1 && !action.failSilently) throw new TavrikError('UNKNOWN_ERROR', 'Too many attempts without manual retry.')
      await mark(action)
      const result = await save(action, isOver)
      if (!isOver()) await settle(action, result)
    } catch (error) {
      if (!isOver()) await fail(action.uuid, error)
    }
  }

  /** From here on the server may know of it, whatever happens to this store. */
  async function mark(action: QueuedAction): Promise<void> {
    try {
      await queue.update([{ ...action, wasSent: true, attemptCount: action.attemptCount + 1 }], { isQuiet: true })
    } catch (error) {
      isReplaced = error instanceof ReplacedStoreError
      // A full disk is one more reason to get rid of it.
      if (isReplaced) throw error
    }
  }

  function save(action: QueuedAction, isOver: () => boolean): Promise<unknown> {
    const sent = withSecrets(action, queue.getSecrets(action.uuid))
    /** A save can ask several times: what belongs to one person never goes on as another. */
    const askAs = (ask: Ask) => ((...asked: Parameters<Ask>) => (isOver() ? Promise.reject(new OfflineError()) : ask(...asked))) as Ask
    return getHandler(action.action).save({
      ...actedOf(sent),
      data: view.getData(),
      ask: askAs(tavrikFetch.forAction(sent)),
      askQuietly: askAs(tavrikFetch.forAction(sent, { isQuiet: true })),
      async updatePayload(payload) {
        const queued = queue.find(action.uuid)
        if (!queued) return
        const { open: changed } = takeSecrets({ ...queued, payload } as QueuedAction)
        view.replace(changed)
        await queue.update([changed])
      },
    })
  }

  /** The answer takes the place of what the action showed. */
  async function settle(action: QueuedAction, result: unknown): Promise<void> {
    const { merge } = getHandler(action.action)
    // A clock that is ahead must not make this newer than what the server sends later.
    const now = tavrikFetch.serverTime().toISOString()
    const acted = now < action.timestamp ? { ...action, timestamp: now } : action
    try {
      await inMemoryDb.update(step =>
        view.settle(acted, step, confirmed => {
          if (merge) merge(confirmed, result, actedOf(acted))
          else if (result) confirmed.set(action.resource, action.identifiers as never, result as never)
        }),
      )
    } catch (error) {
      // The server has it, so it is never sent again: what is held here is brought up to date.
      console.error('An answer could not be kept', action.action, action.uuid, error)
      refreshList(collaborators, action)
    }
    view.remove([action.uuid])
    queue.remove([action.uuid]).catch(error => console.error('A saved action could not be taken off the device', action.uuid, error))
    answers.resolve(action.uuid, result)
  }

  async function fail(uuid: string, error: unknown): Promise<void> {
    // Whether the connection broke is known only after another look.
    if (error instanceof OfflineError && connectionChecker.isOnline()) await connectionChecker.checkConnection()
    const action = queue.find(uuid)
    if (!action) return
    const verdict = judgeFailure(action, error, { isOnline: connectionChecker.isOnline(), isGuest: session.isGuest })
    const wasSent = Boolean(action.wasSent) && !isRefusal(error)
    if (verdict === 'drop') {
      await drop([uuid], error)
    } else if (verdict === 'keep') {
      await queue.update([{ ...action, wasSent, error: TavrikError.from(error).toRecord() }])
      if (action.manualErrorHandling) answers.reject(uuid, error)
    } else if (verdict === 'retry') {
      await queue.update([{ ...action, wasSent, retryCount: action.retryCount + 1 }])
    } else {
      await queue.update([{ ...action, wasSent, attemptCount: 0 }], { isQuiet: true })
      if (verdict === 'sign-in') askToSignIn()
    }
  }

  function askToSignIn(): void {
    session.isExpired = true
    collaborators.emitEvent({ name: 'legacyEvent', args: ['tavrik-session-expired'] })
  }

  return {
    start,
    isRunning: uuid => running.has(uuid),
    changeOwner(owner) {
      session = { isGuest: owner === '', isExpired: false }
    },
  }
}

const priorityOf = ({ priority = 0 }: QueuedAction) => priority
