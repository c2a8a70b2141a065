/**
 * Several changes that reach the server together or not at all. An open transaction lives in the store's memory only: when
 * another store takes over, it is begun anew there, with all that was dispatched in it.
 */
import type { ActionName, CommandName, CommandParamsOf, CommandResultOf } from '#contract/define'
import type { DispatchedAction, ToStore } from '#contract/store'

interface Transaction {
  /** By which the present store knows it. */
  id: string
  dispatched: DispatchedAction[]
}
interface Needed {
  command<Name extends CommandName>(name: Name, params: CommandParamsOf<Name>): Promise<CommandResultOf<Name>>
  dispatch(action: DispatchedAction): Promise<unknown>
}

export function makeTransactions({ command, dispatch }: Needed) {
  /** By the name under which their callers know them. */
  const open = new Map<string, Transaction>()
  let renewal = Promise.resolve()
  const idOf = (transactionId: string) => open.get(transactionId)?.id ?? transactionId

  async function beginAnew(): Promise<void> {
    for (const transaction of open.values()) {
      const answered = [...transaction.dispatched]
      transaction.id = (await command('beginTransaction', undefined)).transactionId
      for (const action of answered) await dispatch({ ...action, transactionId: transaction.id })
    }
  }

  return {
    async runInTransaction<T>(fn: (transaction: { transactionId: string }) => T | Promise<T>): Promise<T> {
      const { transactionId } = await command('beginTransaction', undefined)
      open.set(transactionId, { id: transactionId, dispatched: [] })
      try {
        const result = await fn({ transactionId })
        await renewal
        await command('commitTransaction', { transactionId })
        return result
      } catch (error) {
        await command('rollbackTransaction', { transactionId })
        throw error
      } finally {
        open.delete(transactionId)
      }
    },
    /** Settles when the action can go to the present store, and notes it for the next one. */
    async enter(action: DispatchedAction): Promise<void> {
      await renewal
      open.get(action.transactionId ?? '')?.dispatched.push(action)
    },
    /** Another store answers from now on. */
    renew(): Promise<void> {
      renewal = beginAnew()
      return renewal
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
      const params = request.type === 'commandRequest' ? (request.params as { transactionId?: string } | undefined) : undefined
      return params?.transactionId ? ({ ...request, params: { ...params, transactionId: idOf(params.transactionId) } } as ToStore) : request
    },
  }
}
