import type { AllId } from '#contract/define'
import type { StoredFile } from '#contract/files'
import type { UploadPurpose } from '#contract/place-values'
import { idsOf } from '../accesses/records'
import { makeShortId } from '../accounts/people'
import { nextHiddenId } from '../core/hidden-ids'
import { columnOfAllId } from '../core/table'
import type { Database } from '../runtime'
import { type Hold, holderParts, type ShownIn } from './holder'

/** To which list or workspace somebody brings it. */
export interface FileHome {
  listId?: number
  workspaceId?: number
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
  Partial<Pick<StoredFile, 'provider' | 'fileUrl' | 'metadata' | 'copyOf'>> &
  FileHome & {
    /** It can lie among the files of its list or folder, also where nothing names it. */
    isLaid?: boolean | undefined
    purpose?: UploadPurpose | undefined
    /** Of a copy: who brought the file, and when. */
    origin?: Pick<StoredFile, 'broughtBy' | 'created_at'>
  }

interface FileRow extends Omit<StoredFile, 'metadata' | 'listId' | 'workspaceId' | 'copyOf'> {
  copyOf: string | null
  homeListId: number | null
  homeWorkspaceId: number | null
  origin_userId: number | null
  origin_created_at: string | null
  width: number | null
  height: number | null
  userId: number | null
}

export interface FoundFile {
  file: StoredFile
  /** Whose file it is: they brought it here, or copied it. */
  userId: number | null
}

const whoBrought = 'iif(origin_created_at IS NULL, userId, origin_userId)'
const columns = `files.*, users.id AS broughtBy, fullname AS userDisplayName`
const withPerson = `LEFT JOIN users ON users.id = ${whoBrought}`

function toFound(row: FileRow): FoundFile {
  const {
    width,
    height,
    userId,
    homeListId,
    homeWorkspaceId,
    origin_userId: _,
    origin_created_at,
    copyOf,
    ...file
  } = row
  return {
    file: {
      ...file,
      listId: homeListId,
      workspaceId: homeWorkspaceId,
      created_at: origin_created_at ?? file.created_at,
      metadata: width && height ? { width, height } : null,
      ...(copyOf && { copyOf: JSON.parse(copyOf) }),
    },
    userId,
  }
}

export function findFile(database: Database, allId: AllId): FoundFile | undefined {
  const row = database
    .prepare(`SELECT ${columns} FROM files ${withPerson} WHERE files.${columnOfAllId(allId)} = ?`)
    .get(allId)
  return row && toFound(row as unknown as FileRow)
}

/** A hold that counts. The others are of names that are gone, or never gave anything. */
const isHeld = 'released_at IS NULL AND NOT isRefused'

export const findHolds = (database: Database, fileId: number): Hold[] =>
  database.prepare(`SELECT * FROM fileHolds WHERE fileId = ? AND ${isHeld}`).all(fileId) as unknown as Hold[]

/** What holds a file, with all that decides its place among others. */
export type HeldFile = Hold &
  Pick<StoredFile, 'fileName' | 'mimetype' | 'size' | 'created_at' | 'userDisplayName'> &
  Pick<FoundFile, 'userId'>
/** Each file among those of this list or workspace, of which there can be many thousands. */
export const findFileIdsAt = (database: Database, place: keyof ShownIn, id: number): number[] =>
  idsOf(database, `SELECT DISTINCT fileId AS id FROM fileHolds WHERE ${place} = ? AND ${isHeld}`, id)
export const readHeldFiles = (
  database: Database,
  place: keyof ShownIn,
  id: number,
  fileIds: readonly number[],
): HeldFile[] =>
  database
    .prepare(
      `SELECT fileId, holder, holderId, part, fileHolds.listId, fileHolds.workspaceId, files.userId, fileName, mimetype, size,
        fullname AS userDisplayName, coalesce(origin_created_at, files.created_at) AS created_at
      FROM fileHolds JOIN files ON files.id = fileId ${withPerson}
      WHERE fileId IN (SELECT value FROM json_each(?)) AND fileHolds.${place} = ? AND ${isHeld}`,
    )
    .all(JSON.stringify(fileIds), id) as unknown as HeldFile[]

/** The record of a file that lies here already, or of a link to one elsewhere. */
export function addFile(database: Database, file: NewFile, userId: number | undefined, now: string): StoredFile {
  database
    .prepare(
      `INSERT INTO files (id, uuid, shortId, fileName, mimetype, size, provider, fileUrl, width, height, userId, homeListId, homeWorkspaceId,
        origin_userId, origin_created_at, copyOf, created_at, updated_at)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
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
      file.origin?.broughtBy ?? null,
      file.origin?.created_at ?? null,
      file.copyOf ? JSON.stringify(file.copyOf) : null,
      now,
      now,
    )
  const { file: added } = findFile(database, file.uuid) as FoundFile
  holdNew(database, added, { ...file, userId, now })
  return added
}

/** Where nobody said what it is for, it lies there and waits as well: see `takeUp`. */
function holdNew(
  database: Database,
  { id }: StoredFile,
  {
    listId = null,
    workspaceId = null,
    isLaid,
    purpose,
    userId,
    now,
  }: Omit<NewFile, 'uuid' | 'listId' | 'workspaceId'> & ShownIn & { userId: number | undefined; now: string },
): void {
  const hold = database.prepare(
    'INSERT INTO fileHolds (fileId, holder, holderId, part, listId, workspaceId, released_at, released_by) VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
  )
  const home = (listId ? ['lists', listId] : ['workspaces', workspaceId]) as [string, number]
  const lies = isLaid && purpose !== 'attachment'
  if (lies) hold.run(id, ...home, holderParts.laid, listId, workspaceId, null, null)
  if (lies && purpose) return
  const bringer = (userId ? ['users', userId] : home) as [string, number]
  hold.run(id, ...bringer, holderParts.waiting, null, null, now, userId ?? null)
}
