/**
 * Takes changes back, and brings them back again: one request for both. What was never sent just leaves the queue. Of
 * what the server has, or may have, the opposite is done, as a change like any other behind it.
 */
import { isEqual, omit } from 'es-toolkit'
import type { QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import type { OptimisticState, StoredChange } from '../interfaces'
import type { ChangeHistory } from './changes'
import type { Dispatch } from './dispatch'
import type { Flush } from './flush'
import type { Queue } from './queue'
import { findTransaction, type Transactions } from './transactions'

interface Parts {
  changes: ChangeHistory
  queue: Queue
  flush: Flush
  transactions: Transactions
  dispatch: Dispatch
  drop(actions: readonly QueuedAction[], error: unknown, redoneBy: string): Promise<void>
}

type Input = Parameters<Dispatch>[0]
const uuidsOf = (records: readonly { uuid: string }[]) => records.map(({ uuid }) => uuid)

/** Archiving more is left to the server, and so is taking more changes back. */
export const maxUndoneEntries = 1000

/** What takes back a thousand new entries is one change of the archive. */
function joinArchivings(undos: StoredChange['undos']): StoredChange['undos'] {
  const joined: StoredChange['undos'][number][] = []
  for (const undo of undos) {
    const last = joined.at(-1)
    const isAlike =
      undo.action === 'DEPRECATE_LIST_ENTRIES' &&
      last?.action === 'DEPRECATE_LIST_ENTRIES' &&
      last.payload.listEntryUuids.length + undo.payload.listEntryUuids.length <= maxUndoneEntries &&
      isEqual(last.identifiers, undo.identifiers) &&
      // The first one says since when others' work counts.
      isEqual(omit(last.payload, ['listEntryUuids', 'base']), omit(undo.payload, ['listEntryUuids', 'base']))
    if (isAlike) {
      const listEntryUuids = [...last.payload.listEntryUuids, ...undo.payload.listEntryUuids]
      joined[joined.length - 1] = { ...last, payload: { ...last.payload, listEntryUuids } }
    } else joined.push(undo)
  }
  return joined
}
const makeLastingError = () => new TavrikError('BAD_REQUEST', 'This action cannot be undone.')

export function makeUndo({
  changes,
  queue,
  flush,
  transactions,
  dispatch,
  drop,
}: Parts): OptimisticState['revertAction'] {
  const isOnServer = (action: QueuedAction) => action.wasSent || flush.isRunning(action.uuid)

  async function dispatchTogether(
    make: (transactionId: string) => readonly Input[],
    options: Parameters<Transactions['beginTransaction']>[0],
  ): Promise<void> {
    const transaction = transactions.beginTransaction(options)
    try {
      // They enter in this order, and none waits until the one before is on the disk.
      await Promise.all(
        make(transaction.transactionId).map(action => dispatch({ ...action, waitForServerResponse: false })),
      )
      await transactions.commitTransaction(transaction)
    } catch (error) {
      await transactions.rollbackTransaction(transaction)
      throw error
    }
  }

  async function bringBack(uuid: string, dropped: readonly QueuedAction[]) {
    const again: Input[] = dropped.map(action =>
      omit(action, ['timestamp', 'retryCount', 'attemptCount', 'availableOffline', 'error', 'committed', 'resource']),
    )
    const [first] = dropped
    if (first?.committed) {
      const transactionId = first.transactionId ?? first.dependentOnTransactionId
      await dispatchTogether(() => again, { isDivisible: first.isDivisible, transactionId })
    } else
      for (const action of again)
        await dispatch(isOpenStill(action) ? action : omit(action, ['transactionId', 'dependentOnTransactionId']))
    // Of what nobody can bring back only the trace goes.
    return {
      removeFromSourceStack: dropped.length ? uuidsOf(dropped) : [uuid],
      addToTargetStack: dropped.length ? [uuid] : [],
    }
  }
  /** Of a large one the server may have the first part already. */
  const isWholeInQueue = ({ transactionId }: StoredChange) =>
    !transactionId || changes.findOfTransaction(transactionId).every(({ uuid }) => queue.find(uuid))
  const isOpenStill = ({ transactionId, dependentOnTransactionId }: Input) =>
    transactions.isOpen(transactionId ?? dependentOnTransactionId ?? '')

  async function takeBackTogether({ undos }: StoredChange, all: readonly StoredChange[]) {
    const [first] = undos
    if (!first || all.some(change => change.undos.length === 0)) throw makeLastingError()
    const joined = joinArchivings(all.flatMap(change => change.undos))
    await dispatchTogether(transactionId => joined.map(undo => ({ ...undo, transactionId }) as unknown as Input), {
      isDivisible: all.every(change => change.isDivisible),
    })
    const { uuid } = joined.find(undo => undo.uuid === first.uuid) ?? (joined[0] as typeof first)
    return { removeFromSourceStack: uuidsOf(all), addToTargetStack: [uuid] }
  }

  return async ({ uuid, wasDropped }) => {
    const change = changes.find(uuid)
    if (!change) throw new TavrikError('NOT_FOUND', 'Action not registered.')
    // The store before has done it, and its answer did not arrive: once more would be the opposite.
    if (wasDropped ? !change.dropped : wasDropped === false && change.dropped?.length)
      return { removeFromSourceStack: uuidsOf(change.dropped ?? [change]), addToTargetStack: [uuid] }
    if (change.dropped) return bringBack(uuid, change.dropped)

    const queued = queue.find(uuid)
    const together = queued ? findTransaction(queue, queued) : []
    if (queued && !together.some(isOnServer) && isWholeInQueue(change)) {
      await drop(together, new TavrikError('BAD_REQUEST', 'Action was dropped via undo.'), uuid)
      return { removeFromSourceStack: uuidsOf(together), addToTargetStack: [uuid] }
    }
    if (change.transactionId) return takeBackTogether(change, changes.findOfTransaction(change.transactionId))
    const [undo, ...others] = change.undos
    if (!undo) throw makeLastingError()
    if (others.length) return takeBackTogether(change, [change])
    // Behind what is still on its way, also where that waits for more urgent things.
    await dispatch({ ...(undo as unknown as Input), priority: queued?.priority })
    return { removeFromSourceStack: [uuid], addToTargetStack: [undo.uuid] }
  }
}
