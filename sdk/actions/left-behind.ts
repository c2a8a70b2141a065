/**
 * Of entries that somebody moves or copies, those stay behind that a colleague had archived or moved before: the server's
 * answer only lacks them. Whoever saw them arrive is told once of all of them.
 */
import type { PayloadOf } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { LeftBehind } from '#contract/store'
import type { Ask, Collaborators } from '../interfaces'
import { askForEntries } from '../transport/entries'
import { isRefusal } from './failures'
import { nameSome } from './name-some'

type Taken = PayloadOf<'MOVE_LIST_ENTRIES_TO_LIST'> | PayloadOf<'COPY_LIST_ENTRIES'>

/** None of those that were meant by a filter: the server alone knows which these were. */
function findMissing(payload: Taken, made: readonly ListEntry[]): string[] {
  const isAll = 'shouldMoveAll' in payload ? payload.shouldMoveAll : 'shouldCopyAll' in payload && payload.shouldCopyAll
  if (isAll || payload.filter) return []
  const copies = payload.listEntryUuidMap as Readonly<Record<string, string>> | null | undefined
  const arrived = new Set<unknown>(
    made.flatMap(({ uuid, originData }) => [uuid, (originData as ListEntry | null)?.uuid]),
  )
  return (payload.listEntryUuids as string[]).filter(uuid => !arrived.has(uuid) && !arrived.has(copies?.[uuid]))
}

export async function tellOfLeftBehind(
  { emitEvent }: Pick<Collaborators, 'emitEvent'>,
  ask: Ask,
  { listId, payload, made }: { listId: number; payload: Taken; made: readonly ListEntry[] },
): Promise<void> {
  const uuids = findMissing(payload, made)
  if (!uuids.length) return
  const missing = await askForEntries(ask, listId, { uuids, allowDeprecated: true }).catch(error => {
    // The others have arrived, whether their user may still read this list or not.
    if (isRefusal(error)) return []
    throw error
  })
  // A move that the server had to begin anew answers without those that had arrived before.
  const target = 'targetListId' in payload ? payload.targetListId : undefined
  const left = missing.filter(({ deprecated_at, movedTo }) => deprecated_at && !(movedTo && movedTo.listId === target))
  if (!left.length) return
  const titles = left.map(({ displayString }) => displayString)
  const data: LeftBehind = { count: left.length, entries: nameSome(titles), listId }
  emitEvent({ name: 'workerError', workerErrorType: 'ENTRIES_LEFT_BEHIND', data })
}
