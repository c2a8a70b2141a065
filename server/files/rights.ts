/** Who may open a file, and who may change it. */
import type { AllId } from '#contract/define'
import type { StoredFile } from '#contract/files'
import { TavrikError } from '#shared/errors/errors'
import type { FileOwner, FileReadContext } from './owner'
import { type FoundFile, findFile } from './records'

const owners = Object.values(import.meta.glob<FileOwner>('../**/*.file-owner.ts', { eager: true, import: 'default' }))

/** Whoever may not see a file does not learn that there is one. */
export function findReadable(from: FileReadContext, allId: AllId): StoredFile {
  const found = findFile(from.database, allId)
  if (!found || !mayOpen(from, found)) throw new TavrikError('NOT_FOUND')
  return found.file
}

export function isReadable(from: FileReadContext, allId: AllId): boolean {
  const found = findFile(from.database, allId)
  return found !== undefined && mayOpen(from, found)
}

const mayOpen = (from: FileReadContext, found: FoundFile) =>
  !found.file.deprecated_at && (found.isPublic || may(found.isOrnament ? 'sees' : 'mayRead', from, found))

export function findChangeable(from: FileReadContext, allId: AllId): StoredFile {
  const file = findReadable(from, allId)
  const found = findFile(from.database, file.id) as FoundFile
  // The picture of a list changes with the list only.
  if (found.isOrnament || !may('mayChange', from, found)) throw new TavrikError('FORBIDDEN')
  return file
}

function may(right: 'sees' | 'mayRead' | 'mayChange', from: FileReadContext, found: FoundFile): boolean {
  const { file, userId } = found
  const { listId, workspaceId } = file
  if (listId === null && workspaceId === null) return userId !== null && userId === from.caller.user?.id
  const owner = owners.find(({ field }) => file[field] !== null)
  return owner?.[right](from, file[owner.field] as number, found) ?? false
}
