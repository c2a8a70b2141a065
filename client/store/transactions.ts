/**
 * Several changes that reach the server together or not at all. An open transaction lives in the store's memory only:
 * when another store takes over, it is begun anew there, with all that was dispatched in it.
 */
import { chunk, pick } from 'es-toolkit'
import type { ActionName } from '#contract/define'
import type { DispatchedAction, ToStore } from '#contract/store'
import { createUUID } from '#shared/utils/random'
import type { Channel } from './channel'
import type { DispatchRequest, UnansweredChanges, UnansweredTransaction } from './left-unanswered'

export interface TransactionOptions {
  /**
   * Its changes don't need each other, as with the rows of a paste: what the server refuses leaves the others alone, and
   * there can be any number of them.
   */
  isDivisible?: boolean
  /** Whoever waits for the server shows a failure themselves. */
  waitForServerResponse?: boolean | undefined
}

interface Transaction extends UnansweredTransaction {
  /** By which the present store knows it. */
  id: string
  /** Its own actions and those that wait for it. What is not answered yet is repeated like any request. */
  answered: DispatchedAction[]
  /** Settles when all that was dispatched for it has left the page. */
  leaving: Promise<unknown>
}
type Ask = Channel['ask']

/** What waits for an answer each leaves the store time for others. */
const deliveredInOneStep = 200

const begin = (ask: Ask, transactionId: string, { isDivisible }: TransactionOptions) =>
  ask({
    type: 'commandRequest',
    function: 'beginTransaction',
    params: { transactionId, ...(isDivisible && { isDivisible }) },
  })
const end = (
  ask: Ask,
  how: 'commit' | 'rollback',
  params: { transactionId: string; waitForServerResponse?: boolean },
) => ask({ type: 'commandRequest', function: `${how}Transaction`, params })

export function makeTransactions(ask: Ask, unanswered: UnansweredChanges) {
  /** By the name under which their callers know them. */
  const open = new Map<string, Transaction>()
  const find = ({ transactionId, dependentOnTransactionId }: Partial<DispatchedAction>) =>
    open.get(transactionId ?? dependentOnTransactionId ?? '')
  const idOf = (transactionId: string) => open.get(transactionId)?.id ?? transactionId

  /** Nobody waits for the store: what is changed in a moment in which the page goes is known as a whole. */
  function beginTransaction({ isDivisible = false }: TransactionOptions = {}): { transactionId: string } {
    const id = createUUID()
    const transaction: Transaction = {
      type: 'transaction',
      isDivisible,
      isWhole: false,
      requests: [],
      id,
      answered: [],
      leaving: Promise.resolve(),
    }
    open.set(id, transaction)
    unanswered.add(transaction)
    // Where that fails, so does all that is dispatched in it.
    begin(ask, id, transaction).catch(() => {})
    return { transactionId: id }
  }
  function close(transactionId: string): void {
    const transaction = open.get(transactionId)
    open.delete(transactionId)
    if (transaction) unanswered.delete(transaction)
  }
  function seal(transactionId: string): void {
    const transaction = open.get(transactionId)
    if (transaction) transaction.isWhole = true
  }
  async function commitTransaction(transaction: Parameters<typeof end>[2]): Promise<void> {
    const { transactionId } = transaction
    seal(transactionId)
    await open.get(transactionId)?.leaving
    try {
      await end(ask, 'commit', transaction)
    } catch (error) {
      // One that could not be stored is still open, and its changes would be shown for ever.
      await end(ask, 'rollback', { transactionId }).catch(() => {})
      throw error
    } finally {
      close(transactionId)
    }
  }
  async function rollbackTransaction({ transactionId }: { transactionId: string }): Promise<void> {
    try {
      await end(ask, 'rollback', { transactionId })
    } finally {
      close(transactionId)
    }
  }

  async function runInTransaction<T>(
    fn: (transaction: { transactionId: string }) => T | Promise<T>,
    options: TransactionOptions = {},
  ): Promise<T> {
    const transaction = beginTransaction(options)
    let result: T
    try {
      result = await fn(transaction)
    } catch (error) {
      await rollbackTransaction(transaction)
      throw error
    }
    await commitTransaction({ ...transaction, ...pick(options, ['waitForServerResponse']) })
    return result
  }

  return {
    beginTransaction,
    commitTransaction,
    rollbackTransaction,
    runInTransaction,
    /** Known as a whole before the first one leaves. */
    runTogether: <Change>(
      make: (transactionId: string) => readonly Change[],
      deliver: (change: Change) => Promise<unknown>,
      options?: TransactionOptions,
    ): Promise<unknown[]> =>
      runInTransaction(async ({ transactionId }) => {
        const changes = make(transactionId)
        seal(transactionId)
        const answers: unknown[] = []
        for (const some of chunk(changes, deliveredInOneStep))
          answers.push(...(await Promise.all(some.map(change => deliver(change)))))
        return answers
      }, options),
    /** Answers whether it belongs to one. */
    take(request: DispatchRequest): boolean {
      const transaction = find(request.params)
      transaction?.requests.push(request)
      return transaction !== undefined
    },
    /** Its files are still being read, say. */
    noteLeaving(action: Partial<DispatchedAction>, prepared: Promise<unknown>): void {
      const transaction = find(action)
      if (transaction) transaction.leaving = Promise.allSettled([transaction.leaving, prepared])
    },
    /** For the next store. */
    noteAnswered(action: DispatchedAction): void {
      find(action)?.answered.push(action)
    },
    /** Another store answers from now on. Never rejects. */
    async renew(askAhead: Ask): Promise<void> {
      for (const [transactionId, transaction] of open) {
        try {
          transaction.id = createUUID()
          await begin(askAhead, transaction.id, transaction)
          for (const action of transaction.answered)
            await askAhead({ type: 'dispatchRequest', params: { ...action, waitForServerResponse: false } })
        } catch {
          // A part of it must not be committed. Its caller hears that it is no longer in progress.
          await end(askAhead, 'rollback', { transactionId }).catch(() => {})
        }
      }
    },
    /** Puts the ids of the present store in place of those that callers know. */
    complete(request: ToStore): ToStore {
      if (request.type === 'dispatchRequest') {
        const { transactionId, dependentOnTransactionId } = request.params
        if (!transactionId && !dependentOnTransactionId) return request
        const ids = {
          ...(transactionId && { transactionId: idOf(transactionId) }),
          ...(dependentOnTransactionId && { dependentOnTransactionId: idOf(dependentOnTransactionId) }),
        }
        return { ...request, params: { ...request.params, ...ids } as DispatchedAction<ActionName> }
      }
      const params =
        request.type === 'commandRequest' ? (request.params as { transactionId?: string } | undefined) : undefined
      return params?.transactionId
        ? ({ ...request, params: { ...params, transactionId: idOf(params.transactionId) } } as ToStore)
        : request
    },
  }
}
