/**
 * Several changes that reach the server together or not at all. An open transaction lives in the store's memory only:
 * when another store takes over, it is begun anew there, with all that was dispatched in it.
 */
import type { ActionName, CommandResultOf } from '#contract/define'
import type { DispatchedAction, ToStore } from '#contract/store'
import type { Channel } from './channel'

export interface TransactionOptions {
  /**
   * Its changes don't need each other, as with the rows of a paste: what the server refuses leaves the others alone, and
   * there can be any number of them.
   */
  isDivisible?: boolean
}

interface Transaction extends TransactionOptions {
  /** By which the present store knows it. */
  id: string
  /** Its own actions and those that wait for it. What is not answered yet is repeated like any request. */
  answered: DispatchedAction[]
  /** Settles when all that was dispatched for it has left the page. */
  leaving: Promise<unknown>
}
type Ask = Channel['ask']

const begin = (ask: Ask, { isDivisible }: TransactionOptions) =>
  ask({
    type: 'commandRequest',
    function: 'beginTransaction',
    ...(isDivisible && { params: { isDivisible } }),
  }) as Promise<CommandResultOf<'beginTransaction'>>
const end = (
  ask: Ask,
  how: 'commit' | 'rollback',
  params: { transactionId: string; waitForServerResponse?: boolean },
) => ask({ type: 'commandRequest', function: `${how}Transaction`, params })

export function makeTransactions(ask: Ask) {
  /** By the name under which their callers know them. */
  const open = new Map<string, Transaction>()
  const find = ({ transactionId, dependentOnTransactionId }: Partial<DispatchedAction>) =>
    open.get(transactionId ?? dependentOnTransactionId ?? '')
  const idOf = (transactionId: string) => open.get(transactionId)?.id ?? transactionId

  async function beginTransaction(options: TransactionOptions = {}): Promise<{ transactionId: string }> {
    const { transactionId } = await begin(ask, options)
    open.set(transactionId, { ...options, id: transactionId, answered: [], leaving: Promise.resolve() })
    return { transactionId }
  }
  async function commitTransaction(transaction: Parameters<typeof end>[2]): Promise<void> {
    const { transactionId } = transaction
    await open.get(transactionId)?.leaving
    try {
      await end(ask, 'commit', transaction)
    } catch (error) {
      // One that could not be stored is still open, and its changes would be shown for ever.
      await end(ask, 'rollback', { transactionId }).catch(() => {})
      throw error
    } finally {
      open.delete(transactionId)
    }
  }
  async function rollbackTransaction({ transactionId }: { transactionId: string }): Promise<void> {
    try {
      await end(ask, 'rollback', { transactionId })
    } finally {
      open.delete(transactionId)
    }
  }

  return {
    beginTransaction,
    commitTransaction,
    rollbackTransaction,
    async runInTransaction<T>(
      fn: (transaction: { transactionId: string }) => T | Promise<T>,
      options?: TransactionOptions,
    ): Promise<T> {
      const transaction = await beginTransaction(options)
      let result: T
      try {
        result = await fn(transaction)
      } catch (error) {
        await rollbackTransaction(transaction)
        throw error
      }
      await commitTransaction(transaction)
      return result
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
          transaction.id = (await begin(askAhead, transaction)).transactionId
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
