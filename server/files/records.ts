import type { AllId } from '#contract/define'
import type { StoredFile } from '#contract/files'
import { makeShortId } from '../accounts/people'
import { nextHiddenId } from '../core/hidden-ids'
import { columnOfAllId } from '../core/table'
import type { Database } from '../runtime'

/** What a file belongs to decides who may open it. Without any of these it is its uploader's own. */
export interface FileBelonging {
  listId?: number
  workspaceId?: number
  /** Whoever knows the address may open it, as with people's pictures. */
  isPublic?: boolean
  /** The image, cover or background of its list or workspace: for all who see that, and not among its files. */
  isOrnament?: boolean
}
/**
 * A name on one line that fits into the answer of a download: browsers refuse one whose name is longer than they expect.
 * Its end says what kind of file it is, so that stays.
 */
export const toFileName = (given: string): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are taken out
  [...given.replace(/[\u0000-\u001f\u007f]/g, '')].slice(-255).join('')

/** For whoever writes the file into a folder: no name leads out of there. */
export const toNameInFolder = (fileName: string): string => fileName.replace(/[/\\]|^\.+$/g, '_')

export type NewFile = Pick<StoredFile, 'uuid' | 'fileName' | 'mimetype' | 'size'> &
  Partial<Pick<StoredFile, 'provider' | 'fileUrl' | 'metadata'>> &
  FileBelonging & {
    /** The file of which it is a copy. */
    origin?: StoredFile
  }

interface FileRow extends Omit<StoredFile, 'metadata'> {
  origin_userId: number | null
  origin_created_at: string | null
  width: number | null
  height: number | null
  userId: number | null
  isPublic: number
  isOrnament: number
  isPlaced: number
}

/** Together with what decides who may see it. */
export interface FoundFile {
  file: StoredFile
  /** Whose file it is: they brought it here, or copied it. */
  userId: number | null
  isPublic: boolean
  isOrnament: boolean
  /** A guest's file that has been in an entry. */
  isPlaced: boolean
}

const whoBrought = 'iif(origin_created_at IS NULL, userId, origin_userId)'

function findAll(database: Database, where: string, value: AllId): FoundFile[] {
  const rows = database
    .prepare(
      `SELECT files.*, users.id AS broughtBy, fullname AS userDisplayName
      FROM files LEFT JOIN users ON users.id = ${whoBrought} WHERE ${where}`,
    )
    .all(value)
  return (rows as unknown as FileRow[]).map(
    ({ width, height, userId, isPublic, isOrnament, isPlaced, origin_userId: _, origin_created_at, ...file }) => ({
      file: {
        ...file,
        created_at: origin_created_at ?? file.created_at,
        metadata: width && height ? { width, height } : null,
      },
      userId,
      isPublic: isPublic === 1,
      isOrnament: isOrnament === 1,
      isPlaced: isPlaced === 1,
    }),
  )
}

export const findFile = (database: Database, allId: AllId): FoundFile | undefined =>
  findAll(database, `files.${columnOfAllId(allId)} = ?`, allId)[0]

/** What people have brought to a list or workspace. */
export const readFilesOf = (database: Database, owner: 'listId' | 'workspaceId', id: number): StoredFile[] =>
  findAll(database, `files.${owner} = ? AND NOT isOrnament AND files.deprecated_at IS NULL`, id).map(({ file }) => file)

export function archiveFile(database: Database, id: number, now: string): void {
  database
    .prepare('UPDATE files SET deprecated_at = ?1, updated_at = ?1 WHERE id = ?2 AND deprecated_at IS NULL')
    .run(now, id)
}

/** From now on no other guest may put it into an entry. */
export const noteFilePlaced = (database: Database, id: number): void =>
  void database.prepare('UPDATE files SET isPlaced = 1 WHERE id = ?').run(id)

/** The record of a file that lies here already, or of a link to one elsewhere. */
export function addFile(database: Database, file: NewFile, userId: number | undefined, now: string): StoredFile {
  database
    .prepare(
      `INSERT INTO files (id, uuid, shortId, fileName, mimetype, size, provider, fileUrl, width, height, userId, listId, workspaceId, isPublic, isOrnament,
        origin_userId, origin_created_at, created_at, updated_at)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      nextHiddenId(database, 'files', 2 ** 28),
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
      Number(file.isOrnament ?? false),
      file.origin?.broughtBy ?? null,
      file.origin?.created_at ?? null,
      now,
      now,
    )
  return (findFile(database, file.uuid) as FoundFile).file
}
