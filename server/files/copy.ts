/**
 * A copy of a file has a record of its own, since who may open it follows from what it belongs to. The bytes lie on the
 * disk once.
 */

import { randomUUID } from 'node:crypto'
import { copyFileSync, linkSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { memoize } from 'es-toolkit'
import type { AllId } from '#contract/define'
import type { EntryValues } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { List, ListElement } from '#contract/lists'
import { typeNameOf } from '#shared/entries/rules'
import { Translation } from '../belongings/translation'
import type { Runtime } from '../runtime'
import type { FileReadContext } from './owner'
import { pathOf } from './receive'
import { addFile, type FileBelonging, findFile } from './records'
import { isReadable } from './rights'

type Copying = FileReadContext & { runtime: Runtime; now: string }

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
  belonging: FileBelonging,
): StoredFile | undefined {
  const file = findFile(database, id)?.file
  if (!file || file.deprecated_at) return undefined
  const { fileName, mimetype, size, provider, fileUrl, metadata } = file
  const uuid = randomUUID()
  if (!provider) duplicate(pathOf(runtime, file.uuid), pathOf(runtime, uuid))
  return addFile(
    database,
    { uuid, fileName, mimetype, size, provider, fileUrl, metadata, ...belonging, origin: file },
    caller.user?.id,
    now,
  )
}

interface CopiedPlaces {
  listIds?: readonly number[]
  workspaceIds?: readonly number[]
}
export type FileCopier = ReturnType<typeof makeFileCopier>

/**
 * Copies each file once, however many entries hold it, and none that the caller may not open: everybody can write a
 * number into an entry.
 */
export function makeFileCopier(copying: Copying, belonging: FileBelonging, copied: CopiedPlaces) {
  const copy = memoize((id: number): StoredFile | undefined =>
    isReadable(copying, id) ? copyFile(copying, id, belonging) : undefined,
  )
  return {
    copy,
    /** One that a text names by its address. What lies elsewhere than in the copied places is meant to lead there. */
    copyNamed(allId: AllId): StoredFile | undefined {
      const { file } = findFile(copying.database, allId) ?? {}
      const isCopied = file?.listId
        ? copied.listIds?.includes(file.listId)
        : copied.workspaceIds?.includes(file?.workspaceId as number)
      return file && isCopied ? copy(file.id) : undefined
    },
  }
}

/** The values of entries that go to another list, with files of that list in their fields and texts. */
export function makeValuesCopier(
  copying: Copying,
  from: number,
  { listId, elements }: { listId: number; elements: readonly ListElement[] },
) {
  const { copy, copyNamed } = makeFileCopier(copying, { listId }, { listIds: [from] })
  const translation = new Translation()
  return (values: EntryValues): EntryValues => {
    const copied = { ...values }
    for (const element of elements) {
      const [files, text] = [`${element.uuid}_files`, `${element.uuid}_text`] as const
      if (typeNameOf(element) === 'Files' && copied[files])
        copied[files] = copied[files].flatMap(id => copy(id)?.id ?? [])
      if (copied[text]) copied[text] = translation.apply(copied[text], copyNamed)
    }
    return copied
  }
}

type Images = Pick<List, 'imageId' | 'coverImageId'>
export function copyImages(copying: Copying, { imageId, coverImageId }: Images, belonging: FileBelonging): Images {
  const copy = (id: number | null | undefined) =>
    id ? copyFile(copying, id, { ...belonging, isOrnament: true })?.id : undefined
  return { imageId: copy(imageId), coverImageId: copy(coverImageId) }
}
