/** Takes a change in: checks it, shows it, keeps it on this device, and answers as soon as its caller can go on. */
import { checkAction } from '#contract/check'
import { findAction } from '#contract/define'
import type { DispatchedAction, QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors'
import type { Collaborators, RecordChange } from '../interfaces'
import type { Answers } from './answers'
import type { Flush } from './flush'
import { type AnyHandler, actedOf, canBeShown } from './handlers'
import type { Queue } from './queue'
import { type Secrets, takeSecrets } from './secrets'
import type { View } from './view'

interface Parts {
  queue: Queue
  view: View
  answers: Answers
  flush: Flush
  getHandler(name: string): AnyHandler
  /** Settles when it is known whose changes these are. */
  ownerIsKnown: Promise<void>
}
/** What a redo gives besides. */
type Given = DispatchedAction & Pick<Partial<QueuedAction>, 'committed'>
export type Dispatch = (given: Given) => Promise<unknown>

export function makeDispatch({ inMemoryDb, connectionChecker }: Collaborators, { queue, view, answers, flush, getHandler, ownerIsKnown }: Parts): Dispatch {
  let turn: Promise<unknown> = ownerIsKnown

  /** Shows the action. Nothing comes between what it finds and what it makes of that. */
  function enter(given: QueuedAction, secrets: Secrets | undefined) {
    const handler = getHandler(given.action)
    const action = { ...given, availableOffline: canBeShown(handler, view.getData(), given) }
    const changes = view.add(action)
    const answer = () => {
      if (!action.availableOffline) return null
      if (handler.optimisticServerResponse) return handler.optimisticServerResponse(view.getData(), actedOf(action))
      return action.resource === 'LIST_ENTRIES' ? changedEntries(action, changes) : view.getData().get(action.resource, action.identifiers as never)
    }
    return { action, shown: answer(), stored: queue.add({ ...queue.reserve(), action }, secrets) }
  }

  return async function dispatch(given) {
    const { open, secrets } = takeSecrets(stamp(given))
    // It could only be kept without its secret, and then never be sent.
    if (secrets && !connectionChecker.isOnline()) throw new TavrikError('NOT_AVAILABLE_OFFLINE')

    const entering = turn.then(async () => {
      await ensureStatesAreLoaded(inMemoryDb, open)
      return enter(open, secrets)
    })
    // In the order in which they were made, however long the lists take that they need.
    turn = entering.catch(() => {})
    const { action, shown, stored } = await entering

    const { uuid, availableOffline, waitForServerResponse } = action
    const isWaiting = waitForServerResponse || (!availableOffline && waitForServerResponse === undefined)
    const answer = isWaiting && !action.transactionId ? answers.wait(uuid) : undefined
    answer?.catch(() => {})
    try {
      await stored
    } catch (error) {
      view.remove([uuid])
      answers.reject(uuid, error)
      throw error
    }
    flush.start()
    if (isWaiting && !answer) throw new TavrikError('BAD_REQUEST', 'Waiting for the server response is not supported within a transaction.')
    return answer ?? shown
  }
}

function stamp(given: Given): QueuedAction {
  const { action, identifiers, payload } = checkAction(given)
  const { resource } = findAction(action) as { resource: QueuedAction['resource'] }
  const own = { resource, timestamp: new Date().toISOString(), retryCount: 0, attemptCount: 0, availableOffline: false, error: null }
  return { ...given, action, identifiers, payload, ...own }
}

/** No page gets a whole list that it did not ask for. */
const changedEntries = ({ identifiers }: QueuedAction, changes: readonly RecordChange[]) =>
  changes
    .filter(change => change.resource === 'LIST_ENTRY' && (change.identifiers as { listId: number }).listId === (identifiers as { listId: number }).listId)
    .flatMap(({ after }) => after ?? [])

/** Lists and workspaces that an action touches are read from the device first. Without them it is sent, but not shown at once. */
export async function ensureStatesAreLoaded(inMemoryDb: Collaborators['inMemoryDb'], { identifiers, payload }: DispatchedAction): Promise<void> {
  const { listId, workspaceId } = identifiers as { listId?: number; workspaceId?: number }
  const { targetListId } = ((payload as unknown) ?? {}) as { targetListId?: number }
  const listIds = [listId, targetListId].filter(id => id !== undefined)
  await inMemoryDb
    .ensureStatesAreLoaded({ listIds, workspaceIds: workspaceId === undefined ? [] : [workspaceId] })
    .catch(error => console.error('What an action needs could not be read', error))
}
