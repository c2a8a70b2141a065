/**
 * Sends what is queued: the highest priority first, in each the oldest first, one at a time. Only an action of higher
 * priority than all that are under way starts beside them. One that failed holds the later ones back, since they may
 * build on it.
 */
import { uniqBy } from 'es-toolkit'
import { largeBody } from '#contract/define'
import { maxActionsAtOnce } from '#contract/socket'
import type { QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import type { Collaborators } from '../interfaces'
import { ReplacedStoreError } from '../storage/offline-database'
import { OfflineError } from '../transport/tavrik-fetch'
import type { PendingAnswers } from './answers'
import type { ChangeHistory } from './changes'
import { ensureStatesAreLoaded } from './ensure-states'
import { isRefusal, judgeFailure } from './failures'
import type { AnyHandler, Handlers } from './handlers'
import { emitLeftOutEvent, findLeftOut } from './left-out'
import type { OptimisticView } from './optimistic-view'
import { isOpen, type Queue } from './queue'
import { refreshAfter, refreshList } from './refresh'
import { makeSave, type QueuedTransaction, type SaveResult } from './save'

export interface Flush {
  /** Sends whatever can be sent now. */
  start(): void
  isRunning(uuid: string): boolean
  /** Somebody else's changes are sent from now on. What is under way stays queued for its person. */
  changeOwner(owner: string): void
}

/** An action that brings its page down, such as a file too large for the memory, does so soon. */
const maxCrashMs = 1000

interface Session {
  isGuest: boolean
  isExpired: boolean
  /** What is under way, by uuid. */
  running: Map<string, QueuedAction>
}
const beginSession = (owner: string): Session => ({ isGuest: owner === '', isExpired: false, running: new Map() })

interface Parts {
  queue: Queue
  changes: ChangeHistory
  view: OptimisticView
  answers: PendingAnswers
  getHandler(name: string): AnyHandler
  joinRun: Handlers['joinRun']
  findNotices: Handlers['findNotices']
  /** Takes an action out of the queue, with all that has to go with it, and its change back. */
  drop(uuid: string, error: unknown): Promise<void>
  /** Only these. */
  dropThese(actions: readonly QueuedAction[], error: unknown): Promise<void>
}

export function makeFlush(
  collaborators: Collaborators,
  { queue, changes, view, answers, getHandler, joinRun, findNotices, drop, dropThese }: Parts,
): Flush {
  const { connectionChecker, emitEvent, inMemoryDb, tavrikFetch, ended } = collaborators
  const save = makeSave(collaborators, { queue, view, getHandler })
  let session = beginSession('')
  let isReplaced = false

  function findNext(): QueuedAction | undefined {
    const isOnline = connectionChecker.isOnline()
    /** With one of a transaction wait all that belong to it, or need what it makes. */
    const skipped = new Set(queue.getAll().flatMap(action => (isLeftToCaller(action) && action.transactionId) || []))
    let first: QueuedAction | undefined
    for (const action of queue.getAll()) {
      const { transactionId, dependentOnTransactionId, availableOffline, error } = action
      if (isLeftToCaller(action) || skipped.has(transactionId ?? dependentOnTransactionId ?? '')) continue
      // Without a connection one that failed holds nobody back: whoever needs the server is to hear that at once, too.
      const isWaiting = isOpen(action) || (!isOnline && (availableOffline || transactionId || error))
      if (!isWaiting && (!first || priorityOf(action) > priorityOf(first))) first = action
    }
    if (!first || hasFailed(first)) return undefined
    for (const other of session.running.values()) if (priorityOf(other) >= priorityOf(first)) return undefined
    return first
  }

  const findTransaction = ({ transactionId }: QueuedAction) =>
    queue.getAll().filter(action => action.transactionId === transactionId)
  /** Or one that it can't be saved without. */
  const hasFailed = (action: QueuedAction): boolean =>
    Boolean(action.error) ||
    Boolean(action.transactionId && !action.isDivisible && findTransaction(action).some(({ error }) => error))

  /** All that goes out in one request. */
  function findBatch(next: QueuedAction): readonly QueuedAction[] {
    if (!next.transactionId) return [next]
    const all = findTransaction(next)
    return next.isDivisible ? takeAsManyAsFit(all.filter(({ error }) => !error)) : all
  }

  function start(): void {
    if (session.isExpired || isReplaced || ended.aborted) return
    const first = findNext()
    if (!first) return
    const { isReplacedByLater } = getHandler(first.action)
    const next = isReplacedByLater ? joinRun(queue.getAll(), first, isReplacedByLater === 'wholly') : first
    const actions = findBatch(next)
    // Of the user who works here now: by the time that the device has answered, it may be another one.
    const own = session
    for (const action of actions) own.running.set(action.uuid, action)
    const ready = next !== first ? join(next) : Promise.resolve()
    void ready
      .then(() => send(actions as unknown as QueuedTransaction, own))
      .catch(error => console.error('An action could not be sent', next.action, next.uuid, error))
      .finally(() => {
        for (const { uuid } of actions) own.running.delete(uuid)
        start()
      })
  }

  async function join(action: QueuedAction): Promise<void> {
    const joined = action.joined ?? []
    for (const uuid of joined) answers.move(uuid, action.uuid)
    view.replace(action)
    view.remove(joined)
    await queue.join(action)
  }

  async function send(actions: QueuedTransaction, own: Session): Promise<void> {
    const [first] = actions
    const isOver = () => session !== own || isReplaced || ended.aborted
    try {
      if (!connectionChecker.isOnline()) throw new OfflineError()
      // None of these has come to an end: each time the page was gone before.
      if (first.attemptCount > 1 && !first.failSilently)
        throw new TavrikError('UNKNOWN_ERROR', 'Too many attempts without manual retry.')
      await mark(actions)
      if (isOver()) return
      const outlived = setTimeout(() => isOver() || clearAttempts(first.uuid), maxCrashMs)
      const saved = await save(actions, isOver).finally(() => clearTimeout(outlived))
      if (!isOver()) await settleSaved(actions, saved, isOver)
    } catch (error) {
      if (!isOver()) await fail(actions, error)
    }
  }

  /** Whoever leaves during a long upload, or reloads because the server takes long, has not been brought down by it. */
  function clearAttempts(uuid: string): void {
    const action = queue.find(uuid)
    if (action) queue.update([{ ...action, attemptCount: 0 }], { isQuiet: true }).catch(logUnlessReplaced)
  }

  /** From here on the server may know of them, whatever happens to this store. */
  async function mark([first, ...others]: QueuedTransaction): Promise<void> {
    const marked = [{ ...first, attemptCount: first.attemptCount + 1 }, ...others].map(action => ({
      ...action,
      wasSent: true,
    }))
    try {
      await queue.update(marked, { isQuiet: true })
    } catch (error) {
      // A full disk is one more reason to get rid of them.
      logUnlessReplaced(error)
      if (isReplaced) throw error
    }
  }

  function noteReplacement(error: unknown): boolean {
    isReplaced ||= error instanceof ReplacedStoreError
    return isReplaced
  }
  function logUnlessReplaced(error: unknown): void {
    if (!noteReplacement(error)) console.error('The queue could not be written', error)
  }

  /** What the server has left out is no part of its answer. */
  async function settleSaved(actions: QueuedTransaction, saved: SaveResult, isOver: () => boolean): Promise<void> {
    const { refused } = saved
    if (!refused?.size) return settle(actions, saved, isOver)
    const [first, ...others] = actions.filter(({ uuid }) => !refused.has(uuid))
    if (first) await settle([first, ...others], saved, isOver)
    const failed = actions.filter(({ uuid }) => refused.has(uuid))
    const leftOut = await findLeftOut(collaborators, failed, refused)
    if (isOver()) return
    if (leftOut.length) {
      await dropThese(leftOut, new TavrikError('NOT_FOUND'))
      emitLeftOutEvent(collaborators, leftOut)
    }
    for (const action of failed) if (!leftOut.includes(action)) await fail([action], refused.get(action.uuid))
  }

  /** The answer takes the place of what the actions showed. */
  async function settle(
    actions: QueuedTransaction,
    { result, replaced = [], merge }: SaveResult,
    isOver: () => boolean,
  ): Promise<void> {
    // A clock that is ahead must not make these newer than what the server sends later.
    const now = tavrikFetch.serverTime().toISOString()
    const uuids = actions.map(({ uuid }) => uuid)
    try {
      const { state, changes: answered } = inMemoryDb.getData().change(merge)
      for (const notice of findNotices(state, actions, { result, replaced })) emitEvent(notice)
      await ensureStatesAreLoaded(
        inMemoryDb,
        [...actions, ...answered].map(({ identifiers }) => identifiers),
      )
      // A long list takes its time to be read.
      if (isOver()) return
      const timed = actions.map(action => (now < action.timestamp ? { ...action, timestamp: now } : action))
      let unsure: ReturnType<OptimisticView['settle']> = []
      // On a full device the user would see the saved change vanish.
      await inMemoryDb.update(
        step => {
          unsure = view.settle(timed, step, merge, { changedNothing: isEmptyAnswer(result) })
        },
        { staysInMemory: true },
      )
      for (const change of uniqBy(unsure, ({ identifiers }) => (identifiers as { listId: number }).listId))
        refreshList(collaborators, change)
    } catch (error) {
      // The next store sends them again, and hears the same.
      if (noteReplacement(error)) return
      // The server has them, so they are never sent again: what is held here is brought up to date.
      console.error('An answer could not be kept', actions[0].action, actions[0].uuid, error)
      refreshAfter(collaborators, actions)
    }
    const noted = changes.noteReplaced(view.getData(), actions, replaced)
    view.remove(uuids)
    // One that stays on the device is sent again some day, and the server knows it.
    queue.remove(uuids, noted).catch(logUnlessReplaced)
    for (const uuid of uuids) answers.resolve(uuid, result)
  }

  async function fail(actions: QueuedTransaction, error: unknown): Promise<void> {
    // Whether the connection broke is known only after another look.
    if (error instanceof OfflineError && connectionChecker.isOnline()) await connectionChecker.checkConnection()
    // Some may have been dropped meanwhile.
    const present = actions.flatMap(({ uuid }) => queue.find(uuid) ?? [])
    const [first] = present
    if (!first) return
    const { uuid, manualErrorHandling, retryCount } = first
    const verdict = judgeFailure(first, error, { isOnline: connectionChecker.isOnline(), isGuest: session.isGuest })
    if (verdict === 'drop') {
      await drop(uuid, error)
      return
    }
    const outcome: Readonly<Record<typeof verdict, Partial<QueuedAction>>> = {
      wait: { attemptCount: 0 },
      'sign-in': { attemptCount: 0 },
      retry: { retryCount: retryCount + 1, attemptCount: 0 },
      keep: { error: TavrikError.from(error).toRecord() },
    }
    // Where the server says which one it refused, that one is asked about.
    const { refusedAction } = TavrikError.from(error)
    const refused = verdict === 'keep' ? present.find(({ uuid }) => uuid === refusedAction) : undefined
    const changed = present.map(action => (action === (refused ?? first) ? { ...action, ...outcome[verdict] } : action))
    if (verdict === 'sign-in') askToSignIn()
    if (verdict === 'keep' && manualErrorHandling) answers.reject(uuid, error)
    // A refused repeat says nothing of the first attempt, whose answer was lost.
    const isUnknownToServer = isRefusal(error) && !actions.some(({ wasSent }) => wasSent)
    await queue.update(isUnknownToServer ? changed.map(action => ({ ...action, wasSent: false })) : changed)
  }

  function askToSignIn(): void {
    session.isExpired = true
    collaborators.emitEvent({ name: 'legacyEvent', args: ['tavrik-session-expired'] })
  }

  return {
    start,
    isRunning: uuid => session.running.has(uuid),
    changeOwner(owner) {
      session = beginSession(owner)
    },
  }
}

/** It failed, and whoever made it shows that. */
const isLeftToCaller = ({ error, manualErrorHandling }: QueuedAction) => Boolean(error && manualErrorHandling)
/** The server names what it has changed: here nothing, since what was meant is gone or archived. */
function isEmptyAnswer(result: unknown): boolean {
  const { entry, entries } = (Array.isArray(result) ? { entries: result } : (result ?? {})) as Record<string, unknown>
  return !entry && Array.isArray(entries) && entries.length === 0
}
const priorityOf = ({ priority = 0 }: QueuedAction) => priority

/** In characters. The server refuses larger requests. */
const maxBatchBytes = largeBody.maxBodyBytes / 4

/** Of actions that don't need each other. */
function takeAsManyAsFit(actions: readonly QueuedAction[]): readonly QueuedAction[] {
  let length = 0
  const count = actions.findIndex(({ payload }, index) => {
    length += JSON.stringify(payload ?? null).length
    return index > 0 && (index >= maxActionsAtOnce || length > maxBatchBytes)
  })
  return count < 0 ? actions : actions.slice(0, count)
}
