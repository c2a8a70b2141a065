/** Who may open a file, and who may change it: whoever may read, or change, a record that names it. */
import { memoize } from 'es-toolkit'
import type { AllId } from '#contract/define'
import type { StoredFile } from '#contract/files'
import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import { findRight, listTarget, permits, workspaceTarget } from '../rights/rights'
import { type FileHolder, type FileReadContext, type Hold, holderParts } from './holder'
import { type FoundFile, findFile, findHolds } from './records'

export const fileHolders: readonly FileHolder[] = Object.values(
  import.meta.glob<readonly FileHolder[]>('../**/*.file-holder.ts', { eager: true, import: 'default' }),
).flat()

/** For one answer: it remembers what it has looked up. */
export function openHoldReader(from: FileReadContext): (hold: Hold, broughtBy: number | null) => boolean {
  const readerOf = memoize((table: string) => fileHolders.find(holder => holder.table === table)?.openReader(from))
  return (hold, broughtBy) => readerOf(hold.holder)?.(hold, broughtBy) ?? false
}

const isReleasedBy = ({ database, caller }: FileReadContext, fileId: number): boolean =>
  caller.user !== undefined &&
  database.prepare('SELECT 1 FROM fileHolds WHERE fileId = ? AND released_by = ?').get(fileId, caller.user.id) !==
    undefined

/** What nothing names, or nothing any more, is left to who brought it or took it out. */
export function mayOpen(from: FileReadContext, { file, userId }: FoundFile): boolean {
  const holds = findHolds(from.database, file.id)
  if (!holds.length) return (userId !== null && userId === from.caller.user?.id) || isReleasedBy(from, file.id)
  const reads = openHoldReader(from)
  return holds.some(hold => reads(hold, userId))
}

/** Nobody can tell guests apart: what one of them has brought is there for all until it has its place. */
export function isLeftByGuest(from: FileReadContext, fileId: number): boolean {
  const left = from.database
    .prepare("SELECT holderId FROM fileHolds WHERE fileId = ? AND holder = 'lists' AND part = ?")
    .get(fileId, holderParts.waiting) as { holderId: number } | undefined
  const right = left && findRight(from, listTarget(left.holderId))
  return !from.caller.user && neededRights.UPLOAD_LIST_FILE.oneOf.some(permission => permits(right, permission))
}

/** Out of an entry that the caller reads: whoever undoes that brings it back, whoever did it. */
function isReleasedInSight(from: FileReadContext, { file, userId }: FoundFile): boolean {
  const reads = openHoldReader(from)
  const released = from.database
    .prepare(
      "SELECT * FROM fileHolds WHERE fileId = ? AND holder = 'entries' AND released_at IS NOT NULL AND NOT isRefused",
    )
    .all(file.id) as unknown as Hold[]
  return released.some(hold => reads(hold, userId))
}

/**
 * A file that somebody may put into an entry: one that they may open, or have taken out before. Nobody learns of others by
 * naming them.
 */
export function findTakeable(from: FileReadContext, id: number, isUndo = false): StoredFile | undefined {
  const found = findFile(from.database, id)
  if (!found) return undefined
  const isTakeable =
    mayOpen(from, found) ||
    isReleasedBy(from, id) ||
    isLeftByGuest(from, id) ||
    (isUndo && isReleasedInSight(from, found))
  return isTakeable ? found.file : undefined
}

/** Whoever may not see a file does not learn that there is one. */
export function findReadable(from: FileReadContext, allId: AllId): StoredFile {
  const found = findFile(from.database, allId)
  if (!found || !mayOpen(from, found)) throw new TavrikError('NOT_FOUND')
  return found.file
}

/** One that somebody may open, or that a guest has brought for this. */
export function findAttachable(from: FileReadContext, id: number): StoredFile {
  const found = findFile(from.database, id)
  return found && isLeftByGuest(from, id) ? found.file : findReadable(from, id)
}

/** Together with the places whose files the caller may change. The picture of a list changes with the list only. */
export function findChangeable(
  from: FileReadContext,
  allId: AllId,
): { file: StoredFile; listIds: number[]; workspaceIds: number[] } {
  const file = findReadable(from, allId)
  const holds = findHolds(from.database, file.id)
  const idsOf = (place: 'listId' | 'workspaceId') => [...new Set(holds.flatMap(hold => hold[place] ?? []))]
  const listIds = idsOf('listId').filter(id => permits(findRight(from, listTarget(id)), 'updateListFiles'))
  const workspaceIds = idsOf('workspaceId').filter(id =>
    permits(findRight(from, workspaceTarget(id)), 'updateWorkspace'),
  )
  if (holds.length && !listIds.length && !workspaceIds.length) throw new TavrikError('FORBIDDEN')
  return { file, listIds, workspaceIds }
}
