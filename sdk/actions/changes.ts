/**
 * The last changes, with what takes each of them back. They lie beside the queue, so that undo goes on after a reload.
 */
import type { QueuedAction } from '#contract/store'
import type { Data, QueueWrites, Replaced, StoredChange } from '../interfaces'
import { leadBackToReplaced } from './replaced-before'

/** So many pages can take back, too. */
const maxChanges = 1000

export type ChangeWrites = NonNullable<QueueWrites['changes']>

export interface ChangeHistory {
  load(changes: readonly StoredChange[]): void
  setOwner(owner: string): void
  /** Only those of whoever works here: nobody takes back what somebody else did. */
  find(uuid: string): StoredChange | undefined
  /** Those that were not dropped, the newest first. */
  findOfTransaction(transactionId: string): StoredChange[]
  /** These three answer with what is to be stored. */
  note(change: StoredChange): ChangeWrites
  /** These actions left the queue and were never carried out. A redo of `redoneBy` brings them back. */
  noteDropped(actions: readonly QueuedAction[], redoneBy?: string): ChangeWrites
  /** Where colleagues had changed the same before these arrived. */
  noteReplaced(
    data: Data,
    actions: readonly Pick<QueuedAction, 'uuid' | 'joined'>[],
    replaced: readonly Replaced[],
  ): ChangeWrites
  forget(isGone: (change: StoredChange) => boolean): ChangeWrites
}

export function makeChanges(): ChangeHistory {
  const changes = new Map<string, StoredChange>()
  let owner = ''
  /** A transaction is taken back as a whole, however many changes it has: so it also goes as a whole. */
  function findStep(oldest: StoredChange, latest: StoredChange): readonly StoredChange[] {
    const { transactionId } = oldest
    if (!transactionId) return [oldest]
    if (transactionId === latest.transactionId) return []
    return [...changes.values()].filter(change => change.transactionId === transactionId)
  }
  return {
    load(stored) {
      for (const change of stored) changes.set(change.uuid, change)
    },
    setOwner(next) {
      owner = next
    },
    find: uuid => (changes.get(uuid)?.owner === owner ? changes.get(uuid) : undefined),
    forget(isGone) {
      const gone = [...changes.values()].filter(isGone)
      for (const { uuid } of gone) changes.delete(uuid)
      return gone.map(({ number }) => number)
    },
    findOfTransaction: transactionId =>
      [...changes.values()]
        .filter(change => change.transactionId === transactionId && !change.dropped)
        .sort((one, other) => other.number - one.number),
    note(change) {
      const former = changes.get(change.uuid)
      changes.delete(change.uuid)
      changes.set(change.uuid, change)
      const [oldest] = changes.size > maxChanges ? changes.values() : []
      const outdated = oldest ? findStep(oldest, change) : []
      for (const { uuid } of outdated) changes.delete(uuid)
      return [...[former ?? [], outdated].flat().map(({ number }) => number), change]
    },
    noteReplaced(data, actions, replaced) {
      if (!replaced.length) return []
      const uuids = actions.flatMap(({ uuid, joined = [] }) => [...joined, uuid])
      const sent = uuids.flatMap(uuid => changes.get(uuid) ?? [])
      const noted = leadBackToReplaced(data, sent, replaced)
      for (const change of noted) changes.set(change.uuid, change)
      return noted
    },
    noteDropped: (actions, redoneBy) =>
      actions
        .flatMap(({ uuid, joined = [] }) => [...joined, uuid])
        .flatMap(uuid => {
          const change = changes.get(uuid)
          if (!change) return []
          const noted = { ...change, dropped: uuid === redoneBy ? actions : [] }
          changes.set(uuid, noted)
          return noted
        }),
  }
}
