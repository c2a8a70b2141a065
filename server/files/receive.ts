/** Takes in what people bring along. A file lies under its uuid, never under a name from outside. */
import { randomUUID } from 'node:crypto'
import { copyFileSync, existsSync, linkSync, mkdirSync, renameSync, rmSync } from 'node:fs'
import { open, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { pick } from 'es-toolkit'
import { checked } from '#contract/check'
import { maxFileBytes, type StoredFile } from '#contract/files'
import { type UploadPurpose, uploadToPlace } from '#contract/place-values'
import { TavrikError } from '#shared/errors/errors'
import { type FileRule, isFileAccepted } from '#shared/forms/accepted'
import { installation } from '../mail/installation'
import type { WriteContext } from '../rights/rights'
import type { AnyCall } from '../routes'
import type { Runtime } from '../runtime'
import { defineService } from '../service'
import { partsOf, textOf } from './multipart'
import { measure } from './pictures'
import { addFile, findFile, type NewFile, toFileName } from './records'

const folders = defineService(({ folder }) => {
  // What a stopped server left here was never finished.
  const unfinished = join(folder, 'files', 'unfinished')
  rmSync(unfinished, { recursive: true, force: true })
  mkdirSync(unfinished, { recursive: true })
  return { unfinished }
})

export const pathOf = ({ folder }: Runtime, uuid: string): string => join(folder, 'files', uuid.slice(0, 2), uuid)

interface Demands {
  mustBePicture?: boolean
  /** Those of a form that asks for the file: one of them has to let it through. */
  rules?: readonly FileRule[] | undefined
}
const refuseOther = (rules: Demands['rules'], mimetype: string, size: number) => {
  if (rules && !isFileAccepted(rules, { mimetype, size })) throw new TavrikError('FILETYPE_NOT_SUPPORTED')
}

interface NewBytes extends Home, Demands {
  uuid: string
  fileName: string
  mimetype: string
  body: AsyncIterable<Buffer> | Iterable<Buffer>
}
type Home = Pick<NewFile, 'listId' | 'workspaceId' | 'isLaid' | 'purpose'>
type Storing = Pick<AnyCall, 'runtime' | 'database' | 'caller' | 'write'>

/**
 * Stores a file, wherever it comes from. One that arrives again under its uuid is stored once. Who may bring files along
 * is checked before.
 */
export async function storeFile(
  call: Storing,
  { uuid, fileName, mimetype, body, mustBePicture, rules, ...home }: NewBytes,
): Promise<StoredFile> {
  const { runtime, database, caller, write } = call
  const mostOfRules = Math.max(...(rules?.map(({ maxSize }) => maxSize) ?? [maxFileBytes]))
  const path = join(folders(runtime).unfinished, randomUUID())
  try {
    // Where the first answer got lost, it has its room already.
    const room = findRoom(call, home) + (findFile(database, uuid)?.file.size ?? 0)
    const size = await keep(body, path, Math.min(maxFileBytes, mostOfRules, room))
    refuseOther(rules, mimetype, size)
    const type = /^[\w.+-]+\/[\w.+-]+$/.test(mimetype) ? mimetype.toLowerCase() : null
    const metadata = await measure(path, type)
    if (mustBePicture && !metadata) throw new TavrikError('FILETYPE_NOT_SUPPORTED')
    const record = { uuid, fileName: toFileName(fileName) || 'file', mimetype: type, size, metadata, ...home }
    return await write(({ now }) => {
      const known = findFile(database, uuid)
      if (known && known.userId !== (caller.user?.id ?? null)) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
      if (known) return { result: known.file }
      // Others may have arrived meanwhile.
      if (size > findRoom(call, home)) throw makeTooLargeError(0)
      const target = pathOf(runtime, uuid)
      mkdirSync(dirname(target), { recursive: true })
      renameSync(path, target)
      return { result: addFile(database, record, caller.user?.id, now) }
    })
  } finally {
    await rm(path, { force: true })
  }
}

/** The same content, which never changes, under a name of its own. */
export function copyFile(
  { runtime, database, caller, now }: Pick<Storing, 'runtime'> & WriteContext,
  file: StoredFile,
  own: Pick<NewFile, 'fileName' | 'listId'>,
): StoredFile {
  const { broughtBy, created_at, mimetype, size, provider, fileUrl, metadata } = file
  const uuid = randomUUID()
  const [source, target] = [pathOf(runtime, file.uuid), pathOf(runtime, uuid)]
  if (existsSync(source)) {
    mkdirSync(dirname(target), { recursive: true })
    try {
      linkSync(source, target)
    } catch {
      // Some disks know no links.
      copyFileSync(source, target)
    }
  }
  const copyOf = pick(file, ['id', 'uuid', 'shortId', 'copyOf'])
  const copy = { uuid, mimetype, size, provider, fileUrl, metadata, copyOf, origin: { broughtBy, created_at }, ...own }
  return addFile(database, copy, caller.user?.id, now)
}

/** Reads a form that holds a file, onto the disk. */
export async function receiveFile(call: AnyCall, given: Home & Demands = {}): Promise<StoredFile> {
  const { request } = call
  const fields: Record<string, string> = {}
  for await (const { name, fileName, mimetype = '', body } of partsOf(
    request.body ?? new ReadableStream(),
    request.headers.get('content-type') ?? '',
  )) {
    if (fileName === undefined) {
      if (Object.hasOwn(uploadToPlace, name)) fields[name] = await textOf(body)
      continue
    }
    const { uuid = randomUUID(), purpose } = checked(fields, uploadToPlace)
    refuseOther(given.rules, mimetype, 0)
    const file = { uuid: uuid.toLowerCase(), fileName, mimetype, body }
    return await storeFile(call, { ...given, ...file, purpose: purpose as UploadPurpose | undefined })
  }
  throw new TavrikError('MISSING_PARAMETERS', 'The form holds no file')
}

/** How many bytes this person may still bring. What guests bring counts together, for each list. */
function findRoom({ runtime, database, caller }: Storing, { listId = 0 }: Home): number {
  const { used } = database
    .prepare(
      'SELECT total(size) AS used FROM files WHERE userId = ?1 OR (?1 IS NULL AND userId IS NULL AND homeListId = ?2)',
    )
    .get(caller.user?.id ?? null, listId) as { used: number }
  return Math.max(0, installation(runtime).maxBytesPerPerson - used)
}

const makeTooLargeError = (maxBytes: number) =>
  new TavrikError(
    'BAD_REQUEST',
    undefined,
    `This file is too large: at most ${Math.floor(maxBytes / 100_000) / 10} MB fit.`,
  )

async function keep(body: NewBytes['body'], path: string, maxBytes: number): Promise<number> {
  const file = await open(path, 'wx')
  let size = 0
  try {
    for await (const piece of body) {
      size += piece.length
      if (size > maxBytes) throw makeTooLargeError(maxBytes)
      await file.appendFile(piece)
    }
    await file.sync()
  } finally {
    await file.close()
  }
  return size
}
