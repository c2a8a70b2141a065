/** Takes a change in: checks it, shows it, keeps it on this device, and answers as soon as its caller can go on. */
import { delay } from 'es-toolkit'
import { checkAction } from '#contract/check'
import { findAction } from '#contract/define'
import type { DispatchedAction, QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import type { Collaborators, RecordChange, StoredChange } from '../interfaces'
import { isReachable } from '../transport/connection-checker'
import type { PendingAnswers } from './answers'
import type { ChangeHistory } from './changes'
import { ensureStatesAreLoaded } from './ensure-states'
import type { Flush } from './flush'
import { type AnyHandler, actedOf, canBeShown, type Handlers, nobody } from './handlers'
import { knowingAsMade } from './known-until'
import type { OptimisticView } from './optimistic-view'
import { isOpen, type Queue } from './queue'
import { type Secrets, takeSecrets } from './secrets'
import type { Transactions } from './transactions'

const maxLoadMs = 2000

interface Parts {
  queue: Queue
  changes: ChangeHistory
  view: OptimisticView
  answers: PendingAnswers
  transactions: Transactions
  flush: Flush
  loadHandlers(): Promise<void>
  getHandler(name: string): AnyHandler
  describeChange: Handlers['describeChange']
  drop(actions: readonly QueuedAction[], error: unknown): Promise<void>
  /** In the order in which they were made, however long the lists take that they need. */
  inTurn<T>(enter: () => Promise<T>): Promise<T>
}
export type Dispatch = (given: DispatchedAction, owner?: string) => Promise<unknown>

export function makeDispatch(collaborators: Collaborators, parts: Parts): Dispatch {
  const { inMemoryDb, connectionChecker } = collaborators
  const { queue, changes, view, answers, transactions, flush, drop, loadHandlers, getHandler, describeChange, inTurn } =
    parts

  /** What a caller gets who does not wait for the server. */
  function answerNow(action: QueuedAction, made: readonly RecordChange[]): unknown {
    const { optimisticServerResponse } = getHandler(action.action)
    if (!action.availableOffline) return null
    try {
      if (optimisticServerResponse) return optimisticServerResponse(view.getData(), actedOf(action))
      return action.resource === 'LIST_ENTRIES'
        ? changedEntries(action, made)
        : view.getData().get(action.resource, action.identifiers as never)
    } catch (error) {
      // The change is made all the same.
      console.error('A change could not be answered', action.action, action.uuid, error)
      return null
    }
  }

  function findUndos(action: QueuedAction): StoredChange['undos'] {
    try {
      const undo = getHandler(action.action).getUndoAction?.(view.getData(), actedOf(action))
      const asMade = [undo ?? []].flat().map(each => knowingAsMade(view.getData(), collaborators, each))
      return asMade.map(each => ({ ...each, uuid: createUUID() }))
    } catch (error) {
      // Of what is not here nobody knows how it was.
      if (TavrikError.from(error).key === 'NOT_FOUND') return []
      console.error('Error when preparing undo', action.action, action.uuid, error)
      return []
    }
  }

  /** What does not come soon is done without: the change is to be kept on the device. */
  async function loadMissing(action: QueuedAction): Promise<void> {
    const loaded = getHandler(action.action).loadMissing?.(actedOf(action))
    if (loaded) await Promise.race([loaded.catch(() => {}), delay(maxLoadMs)])
  }

  function findSubject(action: QueuedAction): QueuedAction['about'] {
    try {
      return describeChange(view.getData(), action)
    } catch (error) {
      console.error('A change could not be described', action.action, action.uuid, error)
      return undefined
    }
  }

  /** Shows the action. Nothing comes between what it finds and what it makes of that. */
  function enter(given: QueuedAction, secrets: Secrets | undefined) {
    const { uuid, transactionId } = given
    const handler = getHandler(given.action)
    const payload = handler.narrow?.(view.getData(), actedOf(given)) ?? given.payload
    const acted = { ...given, payload, availableOffline: canBeShown(handler, view.getData(), given) } as QueuedAction
    const place = queue.reserve()
    const noted = changes.note({
      ...place,
      uuid,
      undos: findUndos(acted),
      ...(transactionId && { transactionId }),
      ...((given.isDivisible || given.resource === 'LIST_ENTRIES') && { isDivisible: true }),
    })
    const made = view.add(acted)
    const action = { ...acted, about: findSubject(acted) }
    return { action, shown: answerNow(action, made), stored: queue.add({ ...place, action, secrets, changes: noted }) }
  }

  /** Its user has left, and somebody else may be here. It joins what waits for their return, and is shown to nobody. */
  function putAside(given: QueuedAction, owner: string) {
    const action = { ...given, availableOffline: Boolean(getHandler(given.action).optimistic) }
    // What the user did not do themselves would only be older than what they find then.
    if (given.failSilently || queue.getEverybodysUuids().has(given.uuid))
      return { action, shown: null, stored: Promise.resolve() }
    const place = { ...queue.reserve(), owner }
    const noted = changes.note({ ...place, uuid: given.uuid, undos: [] })
    return { action, shown: null, stored: queue.add({ ...place, action, changes: noted }) }
  }

  /** Another store had it, and its answer did not arrive. */
  function isRepeat(uuid: string): boolean {
    const known = changes.find(uuid)
    return Boolean(known && !known.dropped)
  }
  /** A page that went can leave it in a transaction that nobody commits: whoever makes it again takes it over. */
  async function takeOver(uuid: string, transaction: string | undefined): Promise<void> {
    const former = queue.find(uuid)
    if (former && isOpen(former) && transactionOf(former) !== transaction)
      await drop([former], new TavrikError('BAD_REQUEST', 'It was made again in another transaction.'))
  }
  function answerRepeated(action: QueuedAction): unknown {
    const queued = queue.find(action.uuid)
    return queued && isWaiting(queued)
      ? answers.wait(action.uuid)
      : answerNow({ ...action, availableOffline: true }, [])
  }

  return async function dispatch(given, owner) {
    const isDivisible = given.transactionId !== undefined && transactions.isDivisible(given.transactionId)
    const { open, secrets } = takeSecrets({ ...stamp(given), ...(isDivisible && { isDivisible }) })
    const { uuid, transactionId } = open
    const transaction = transactionOf(open)
    if (transaction && !transactions.isOpen(transaction) && !isRepeat(uuid))
      throw new TavrikError('BAD_REQUEST', `Transaction ${transaction} not in progress.`)
    // It could only be kept without its secret, and then never be sent.
    if (secrets && !(await isReachable(connectionChecker))) throw new TavrikError('NOT_AVAILABLE_OFFLINE')

    const entered = await inTurn(async () => {
      await loadHandlers()
      if (getHandler(open.action) === nobody) throw new TavrikError('NOT_FOUND', `Nobody carries out ${open.action}`)
      await ensureStatesAreLoaded(inMemoryDb, [open.identifiers, open.payload])
      if (connectionChecker.isOnline()) await loadMissing(open)
      await takeOver(uuid, transaction)
      if (owner !== undefined && owner !== queue.getOwner()) {
        // These two could not be kept, and whoever made the change still has it.
        if (secrets || transaction) throw new TavrikError('UNAUTHENTICATED')
        return putAside(open, owner)
      }
      return isRepeat(uuid) ? undefined : enter(open, secrets)
    })
    if (!entered) return answerRepeated(open)

    const { action, shown, stored } = entered
    const answer = isWaiting(action) && !transactionId ? answers.wait(uuid) : undefined
    answer?.catch(() => {})
    try {
      await stored
    } catch (error) {
      changes.noteDropped([action])
      view.remove([uuid])
      answers.reject(uuid, error)
      throw error
    }
    // Nothing of an open transaction can leave, and looking for that takes longer with each that it holds.
    if (!isOpen(action)) {
      if (answer) await isReachable(connectionChecker)
      flush.start()
    }
    if (isWaiting(action) && !answer)
      throw new TavrikError('BAD_REQUEST', 'Waiting for the server response is not supported within a transaction.')
    return answer ?? shown
  }
}

const transactionOf = ({ transactionId, dependentOnTransactionId }: QueuedAction) =>
  transactionId ?? dependentOnTransactionId

const isWaiting = ({ availableOffline, waitForServerResponse }: QueuedAction) =>
  waitForServerResponse ?? !availableOffline

function stamp(given: DispatchedAction): QueuedAction {
  const { action, identifiers, payload } = checkAction(given)
  const { resource } = findAction(action) as { resource: QueuedAction['resource'] }
  const own = {
    resource,
    timestamp: new Date().toISOString(),
    retryCount: 0,
    attemptCount: 0,
    availableOffline: false,
    error: null,
  }
  // Callers that are no page of ours may leave it out. Then each call is a change of its own.
  return { ...given, uuid: given.uuid ?? createUUID(), action, identifiers, payload, ...own }
}

/** No page gets a whole list that it did not ask for. */
const changedEntries = ({ identifiers }: QueuedAction, changes: readonly RecordChange[]) =>
  changes
    .filter(
      change =>
        change.resource === 'LIST_ENTRY' &&
        (change.identifiers as { listId: number }).listId === (identifiers as { listId: number }).listId,
    )
    .flatMap(({ after }): unknown => after ?? [])
