/**
 * A copy of a file has a record of its own, since who may open it follows from what it belongs to. The bytes lie on the
 * disk once.
 */

import { randomUUID } from 'node:crypto'
import { copyFileSync, linkSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { memoize } from 'es-toolkit'
import type { StoredFile } from '#contract/files'
import type { List } from '#contract/lists'
import type { Runtime } from '../runtime'
import type { From } from './owner'
import { pathOf } from './receive'
import { addFile, type Belonging, findFile } from './records'
import { isReadable } from './rights'

type Copying = From & { runtime: Runtime; now: string }

function duplicate(source: string, target: string): void {
  mkdirSync(dirname(target), { recursive: true })
  try {
    linkSync(source, target)
  } catch {
    // Not every disk knows two names for one file.
    copyFileSync(source, target)
  }
}

/** For whoever may read the original. Nothing for one that is gone. */
export function copyFile(
  { runtime, database, caller, now }: Copying,
  id: number,
  belonging: Belonging,
): StoredFile | undefined {
  const file = findFile(database, id)?.file
  if (!file || file.deprecated_at) return undefined
  const { fileName, mimetype, size, provider, fileUrl, metadata } = file
  const uuid = randomUUID()
  if (!provider) duplicate(pathOf(runtime, file.uuid), pathOf(runtime, uuid))
  return addFile(
    database,
    { uuid, fileName, mimetype, size, provider, fileUrl, metadata, ...belonging },
    caller.user?.id,
    now,
  )
}

/**
 * Copies each file once, however many entries hold it, and none that the caller may not open: everybody can write a
 * number into an entry.
 */
export const makeFileCopier = (copying: Copying, belonging: Belonging): ((id: number) => StoredFile | undefined) =>
  memoize((id: number) => (isReadable(copying, id) ? copyFile(copying, id, belonging) : undefined))

type Images = Pick<List, 'imageId' | 'coverImageId'>
export function copyImages(copying: Copying, { imageId, coverImageId }: Images, belonging: Belonging): Images {
  const copy = (id: number | null | undefined) =>
    id ? copyFile(copying, id, { ...belonging, isOrnament: true })?.id : undefined
  return { imageId: copy(imageId), coverImageId: copy(coverImageId) }
}
