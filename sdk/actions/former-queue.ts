/** Changes that an earlier version kept as one value among the other data. They are taken over once. */
import { groupBy } from 'es-toolkit'
import { openDB } from 'idb'
import { maxActionsAtOnce } from '#contract/socket'
import type { QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'
import { isGuestFrame } from '#shared/people/guest-frame'
import { unpackFiles } from '../storage/queue-storage'

const formerKey = 'tavrik-offline-storage-queue'

/** Opens it only if it is there. */
const openFormer = async () =>
  openDB('tavrik-offline-storage', undefined, {
    upgrade(_database, _from, _to, transaction) {
      // It ends as it should: nobody has to hear of it.
      transaction.done.catch(() => {})
      transaction.abort()
    },
  })

/** They are forgotten there once `keep` has them. */
export async function takeFormerQueue(keep: (actions: QueuedAction[]) => Promise<void>): Promise<void> {
  if (isGuestFrame()) return
  const database = await openFormer().catch(() => undefined)
  if (!database) return
  try {
    const former = ((await database.get('keyValue', formerKey)) ?? []) as QueuedAction[]
    if (former.length === 0) return
    await keep(former.map(toPresent))
    await database.delete('keyValue', formerKey)
  } finally {
    database.close()
  }
}

const toPresent = (action: QueuedAction): QueuedAction => ({
  ...unpackFiles(action),
  timestamp: new Date(action.timestamp).toISOString(),
  wasSent: action.attemptCount > 0,
  error: action.error && TavrikError.from(action.error).toRecord(),
})

const isOfRow = ({ action }: QueuedAction) => action === 'UPDATE_LIST_ENTRY' || action === 'CREATE_LIST_ENTRY'

/** Rows of a paste that an earlier version wanted to send all at once, which no server takes: they held back what came later. */
export const findPastedTooLarge = (actions: readonly QueuedAction[]): readonly QueuedAction[] =>
  Object.values(groupBy(actions, ({ transactionId = '', committed }) => (committed ? transactionId : '')))
    .filter(
      ([first, ...others]) =>
        first?.transactionId &&
        !first.isDivisible &&
        others.length >= maxActionsAtOnce &&
        [first, ...others].every(isOfRow),
    )
    .flat()
