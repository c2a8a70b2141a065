/**
 * Which page has which transactions open. Those of a page that is gone are never committed: the others would see their
 * changes for ever.
 */
import type { CommandResultOf } from '#contract/define'
import type { StoreRequest } from '#contract/store'
import type { Store } from './store'

export function makeOpenTransactions(store: Pick<Store, 'answer'>) {
  const byPage = new Map<string | undefined, Set<string>>()
  const rollBack = (transactionId: string) =>
    store
      .answer({ type: 'commandRequest', function: 'rollbackTransaction', params: { transactionId } })
      .catch(error => console.error('A transaction could not be rolled back', error))

  async function begin(request: StoreRequest, page: string | undefined): Promise<unknown> {
    const open = byPage.get(page) ?? new Set()
    byPage.set(page, open)
    const begun = (await store.answer(request)) as CommandResultOf<'beginTransaction'>
    open.add(begun.transactionId)
    return begun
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
