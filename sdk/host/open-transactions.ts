/**
 * Which page has which transactions open. Those of a page that is gone are never committed: the others would see their
 * changes for ever.
 */
import type { CommandParamsOf } from '#contract/define'
import type { StoreRequest } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import type { Store } from './store'

export function makeOpenTransactions(store: Pick<Store, 'answer'>) {
  const byPage = new Map<string, Set<string>>()
  const rollBack = (transactionId: string) =>
    store
      .answer({ type: 'commandRequest', function: 'rollbackTransaction', params: { transactionId } })
      .catch(error => console.error('A transaction could not be rolled back', error))

  /** Known at once: its end can be asked for before the store has begun it. */
  async function begin(request: StoreRequest & { type: 'commandRequest' }, page: string | undefined): Promise<unknown> {
    // A page runs on for a moment after its goodbye. Nobody would end this one, and the next page, which makes the same
    // changes again, would hear that they are here already.
    if (page === undefined) throw new TavrikError('BAD_REQUEST', 'The page of this transaction has gone.')
    const given = request.params as CommandParamsOf<'beginTransaction'> | undefined
    const transactionId = given?.transactionId ?? createUUID()
    byPage.set(page, (byPage.get(page) ?? new Set()).add(transactionId))
    return store.answer({ ...request, params: { ...given, transactionId } })
  }

  return {
    /** As the store does. `page`: none where it has said goodbye. */
    answer(request: StoreRequest, page: string | undefined): Promise<unknown> {
      if (request.type !== 'commandRequest') return store.answer(request)
      if (request.function === 'beginTransaction') return begin(request, page)
      // Already now: a page may go while its commit is being written.
      if (request.function === 'commitTransaction' || request.function === 'rollbackTransaction')
        byPage.get(page ?? '')?.delete((request.params as { transactionId: string }).transactionId)
      return store.answer(request)
    },
    rollBack(page: string): void {
      for (const transactionId of byPage.get(page) ?? []) void rollBack(transactionId)
      byPage.delete(page)
    },
  }
}
