import type { AllId } from '#contract/define'
import type { StoredFile } from '#contract/files'
import { makeShortId } from '../accounts/people'
import type { Database } from '../runtime'

/** What a file belongs to decides who may open it. Without any of these it is its uploader's own. */
export interface Belonging {
  listId?: number
  workspaceId?: number
  /** Whoever knows the address may open it, as with people's pictures. */
  isPublic?: boolean
}
export type NewFile = Pick<StoredFile, 'uuid' | 'fileName' | 'mimetype' | 'size'> & Partial<Pick<StoredFile, 'provider' | 'fileUrl' | 'metadata'>> & Belonging

interface FileRow extends Omit<StoredFile, 'metadata' | 'userDisplayName'> {
  width: number | null
  height: number | null
  userId: number | null
  isPublic: number
}

/** Together with what decides who may see it. */
export interface FoundFile {
  file: StoredFile
  userId: number | null
  isPublic: boolean
}

export function findFile(database: Database, allId: AllId): FoundFile | undefined {
  const row = database
    .prepare(
      'SELECT files.*, fullname AS userDisplayName FROM files LEFT JOIN users ON users.id = userId WHERE files.id = ?1 OR files.uuid = ?1 OR files.shortId = ?1',
    )
    .get(allId) as (FileRow & { userDisplayName: string | null }) | undefined
  if (!row) return undefined
  const { width, height, userId, isPublic, ...file } = row
  return { file: { ...file, metadata: width && height ? { width, height } : null }, userId, isPublic: isPublic === 1 }
}

/** The record of a file that lies here already, or of a link to one elsewhere. */
export function addFile(database: Database, file: NewFile, userId: number | undefined, now: string): StoredFile {
  database
    .prepare(
      `INSERT INTO files (uuid, shortId, fileName, mimetype, size, provider, fileUrl, width, height, userId, listId, workspaceId, isPublic, created_at, updated_at)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      file.uuid,
      makeShortId(),
      file.fileName,
      file.mimetype,
      file.size,
      file.provider ?? null,
      file.fileUrl ?? null,
      file.metadata?.width ?? null,
      file.metadata?.height ?? null,
      userId ?? null,
      file.listId ?? null,
      file.workspaceId ?? null,
      Number(file.isPublic ?? false),
      now,
      now,
    )
  return (findFile(database, file.uuid) as FoundFile).file
}
