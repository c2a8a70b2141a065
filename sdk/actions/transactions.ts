/** Changes that the server carries out together or not at all, such as the pages of one form. */
import { maxActionsAtOnce } from '#contract/socket'
import type { QueuedAction, TooMany } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import type { Collaborators, OptimisticState } from '../interfaces'
import type { PendingAnswers } from './answers'
import type { Flush } from './flush'
import { isOpen as isUncommitted, type Queue } from './queue'

export interface Transactions extends Pick<OptimisticState, 'commitTransaction' | 'rollbackTransaction'> {
  beginTransaction(options?: { isDivisible?: boolean | undefined; transactionId?: string | undefined }): {
    transactionId: string
  }
  isOpen(transactionId: string): boolean
  isDivisible(transactionId: string): boolean
}

interface Parts extends Pick<Collaborators, 'emitEvent'> {
  queue: Queue
  answers: PendingAnswers
  flush: Flush
  drop(actions: readonly QueuedAction[], error: unknown): Promise<void>
  /** Settles when all that was dispatched until now has its place. */
  whenEntered(): Promise<unknown>
}

const belongsTo = (id: string | undefined) => (action: QueuedAction) =>
  id !== undefined && (action.transactionId === id || action.dependentOnTransactionId === id)

/** The action, or with it all of its committed transaction and what waited for that. */
export const findTransaction = (queue: Queue, action: QueuedAction): readonly QueuedAction[] =>
  action.transactionId && action.committed ? queue.getAll().filter(belongsTo(action.transactionId)) : [action]

/** Those that can only be saved, or dropped, with this one. */
export const findTogether = (queue: Queue, action: QueuedAction): readonly QueuedAction[] =>
  action.isDivisible ? [action] : findTransaction(queue, action)

interface NewEntries {
  entries?: readonly { uuid: string }[]
  subentry?: { uuid: string }
  subentryWrappers?: readonly { entry: { uuid: string } }[]
}
function findNewEntries({ action, identifiers, payload }: QueuedAction): readonly string[] {
  if (action === 'CREATE_LIST_ENTRY' || action === 'SUBMIT_LIST_ENTRY_FORM')
    return [(identifiers as { uuid: string }).uuid]
  if (!action.startsWith('CREATE_')) return []
  const { entries = [], subentry, subentryWrappers = [] } = (payload ?? {}) as NewEntries
  return [...entries, ...(subentry ? [subentry] : []), ...subentryWrappers.map(({ entry }) => entry)].map(
    ({ uuid }) => uuid,
  )
}

/** The entries that a change is about, as far as it is about no others. */
function findSubjects({ identifiers, payload }: QueuedAction): readonly string[] {
  const { uuid, listEntryUuid = uuid } = identifiers as { uuid?: string; listEntryUuid?: string }
  const { entryId, listEntryUuids = [] } = (payload ?? {}) as { entryId?: unknown; listEntryUuids?: readonly string[] }
  if (listEntryUuid) return [listEntryUuid]
  return typeof entryId === 'string' ? [entryId] : listEntryUuids
}

/** All that goes with this action: what can only be saved with it, and the changes of entries that it was to make. */
export function findDroppedWith(queue: Queue, action: QueuedAction): readonly QueuedAction[] {
  const dropped = new Set(findTogether(queue, action))
  const made = new Set([...dropped].flatMap(findNewEntries))
  for (const later of made.size ? queue.getAll() : []) {
    const subjects = findSubjects(later)
    if (dropped.has(later) || !subjects.length || !subjects.every(uuid => made.has(uuid))) continue
    for (const each of findTogether(queue, later)) {
      dropped.add(each)
      for (const entry of findNewEntries(each)) made.add(entry)
    }
  }
  return queue.getAll().filter(each => dropped.has(each))
}

export function makeTransactions({ emitEvent, queue, answers, flush, drop, whenEntered }: Parts): Transactions {
  /** Whose each is: while somebody else works here, nothing is found of it that could be committed. */
  const open = new Map<string, { owner: string; isDivisible: boolean }>()
  const isOpen = (transactionId: string) => open.get(transactionId)?.owner === queue.getOwner()

  /**
   * It takes nothing new from now on, and all that it has taken: an action that came in behind its end would wait for
   * ever.
   */
  async function close(transactionId: string, end: (actions: readonly QueuedAction[]) => Promise<void>): Promise<void> {
    const transaction = open.get(transactionId)
    if (!transaction || !isOpen(transactionId))
      throw new TavrikError('BAD_REQUEST', `Transaction not in progress ${transactionId}.`)
    open.delete(transactionId)
    await whenEntered()
    try {
      if (transaction.owner !== queue.getOwner()) throw new TavrikError('UNAUTHENTICATED')
      await end(queue.getAll().filter(belongsTo(transactionId)).filter(isUncommitted))
    } catch (error) {
      open.set(transactionId, transaction)
      throw error
    }
  }

  return {
    isOpen,
    isDivisible: transactionId => open.get(transactionId)?.isDivisible === true,
    beginTransaction({ isDivisible = false, transactionId = createUUID() } = {}) {
      open.set(transactionId, { owner: queue.getOwner(), isDivisible })
      return { transactionId }
    },
    async commitTransaction({ transactionId, waitForServerResponse }) {
      const how = waitForServerResponse ? { waitForServerResponse, manualErrorHandling: true } : undefined
      await close(transactionId, async actions => {
        const own = actions.filter(action => action.transactionId === transactionId && !action.isDivisible)
        // They could never be sent, and would hold back all that is changed later.
        if (own.length > maxActionsAtOnce) {
          // Not every screen has a place to say it.
          const data: TooMany = { count: own.length, most: maxActionsAtOnce }
          emitEvent({ name: 'workerError', workerErrorType: 'TOO_MANY_TOGETHER', data })
          throw new TavrikError('API_LIMIT_EXCEEDED', `More than ${maxActionsAtOnce} changes can't be made together`)
        }
        await queue.commit(actions, how)
      })
      const first = queue.getAll().find(action => action.transactionId === transactionId)
      const answer = first && waitForServerResponse ? answers.wait(first.uuid) : null
      flush.start()
      await answer
      return null
    },
    async rollbackTransaction({ transactionId }) {
      // Its user has left, and is not to find the half of it on their return.
      if (!isOpen(transactionId) && open.delete(transactionId)) {
        queue.forgetUncommitted(belongsTo(transactionId))
        return null
      }
      await close(transactionId, actions => drop(actions, new TavrikError('BAD_REQUEST', 'Rollback')))
      return null
    },
  }
}
