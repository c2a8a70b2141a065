/**
 * Which page has which transactions open. Those of a page that is gone are never committed: the others would see their
 * changes for ever.
 */
import type { CommandParamsOf } from '#contract/define'
import type { StoreRequest } from '#contract/store'
import { createUUID } from '#shared/utils/random'
import type { Store } from './store'

export function makeOpenTransactions(store: Pick<Store, 'answer'>) {
  const byPage = new Map<string | undefined, Set<string>>()
  const rollBack = (transactionId: string) =>
    store
      .answer({ type: 'commandRequest', function: 'rollbackTransaction', params: { transactionId } })
      .catch(error => console.error('A transaction could not be rolled back', error))

  /** Known at once: its end can be asked for before the store has begun it. */
  function begin(request: StoreRequest & { type: 'commandRequest' }, page: string | undefined): Promise<unknown> {
    const given = request.params as CommandParamsOf<'beginTransaction'> | undefined
    const transactionId = given?.transactionId ?? createUUID()
    byPage.set(page, (byPage.get(page) ?? new Set()).add(transactionId))
    return store.answer({ ...request, params: { ...given, transactionId } })
  }

  return {
    /** As the store does. */
    answer(request: StoreRequest, page: string | undefined): Promise<unknown> {
      if (request.type !== 'commandRequest') return store.answer(request)
      if (request.function === 'beginTransaction') return begin(request, page)
      // Already now: a page may go while its commit is being written.
      if (request.function === 'commitTransaction' || request.function === 'rollbackTransaction')
        byPage.get(page)?.delete((request.params as { transactionId: string }).transactionId)
      return store.answer(request)
    },
    rollBack(page: string): void {
      for (const transactionId of byPage.get(page) ?? []) void rollBack(transactionId)
      byPage.delete(page)
    },
  }
}
