/**
 * The files that an entry holds in one of its Files fields: their ids, and beside them their records in the same order.
 */
import { differenceBy, uniqBy, without } from 'es-toolkit'
import type { PublicUser } from '#contract/accounts'
import type { AllId } from '#contract/define'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import { hasAllId } from '#contract/lists'
import { TavrikError } from '../errors/errors'
import type { EntryStep } from './data'
import { getEntry, typeNameOf, writeEntry } from './rules'

/** With the name that they bear now. */
export function nameUploader(
  file: StoredFile,
  findPerson: (userId: number) => Partial<Pick<PublicUser, 'fullname'>> | undefined,
): StoredFile {
  const fullname = file.broughtBy ? findPerson(file.broughtBy)?.fullname : undefined
  return fullname && fullname !== file.userDisplayName ? { ...file, userDisplayName: fullname } : file
}

const wasOnce = ({ copyOf }: Pick<StoredFile, 'copyOf'>, allId: AllId): boolean =>
  copyOf !== undefined && (hasAllId(copyOf, allId) || wasOnce(copyOf, allId))
/** By any of its ids, or by one that it had before: whoever takes back a change, or was offline, knows no other. */
export const findFileOf = (files: unknown, allId: AllId): StoredFile | undefined => {
  const held = (files ?? []) as readonly StoredFile[]
  return held.find(file => hasAllId(file, allId)) ?? held.find(file => wasOnce(file, allId))
}

export interface FilesOfEntry {
  listId: number
  uuid: string
  elementUuid: string
}

function changeFiles(
  step: EntryStep,
  { listId, uuid, elementUuid }: FilesOfEntry,
  change: (files: readonly StoredFile[]) => StoredFile[],
): ListEntry {
  const element = step.elements(listId)?.[elementUuid]
  if (!element || typeNameOf(element) !== 'Files') throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  const entry = getEntry(step, listId, uuid)
  const values: EntryValues = {}
  const files = change((entry[`${elementUuid}_filesData`] ?? []) as StoredFile[])
  values[`${elementUuid}_files`] = files.map(({ id }) => id)
  values[`${elementUuid}_filesData`] = files
  return writeEntry(step, entry, values)
}

/** A file that is there already stays as it is. `behind`: see the contract. */
export function withFiles(
  held: readonly StoredFile[],
  files: readonly StoredFile[],
  behind?: number | null,
): StoredFile[] {
  const added = differenceBy(files, held, ({ id }) => id)
  const place = behind === null ? 0 : held.findIndex(({ id }) => id === behind) + 1 || held.length
  return held.toSpliced(place, 0, ...uniqBy(added, ({ id }) => id))
}
export const addFilesToEntry = (
  step: EntryStep,
  { files, behind, ...where }: FilesOfEntry & { files: readonly StoredFile[]; behind?: number | null | undefined },
): ListEntry => changeFiles(step, where, held => withFiles(held, files, behind))

export const updateFileOfEntry = (
  step: EntryStep,
  { fileId, updateParams, ...where }: FilesOfEntry & { fileId: number; updateParams: Partial<StoredFile> },
): ListEntry =>
  changeFiles(step, where, held => {
    const named = findFileOf(held, fileId)
    return held.map(file => (file === named ? { ...file, ...updateParams } : file))
  })

export const removeFileFromEntry = (
  step: EntryStep,
  { fileId, ...where }: FilesOfEntry & { fileId: AllId },
): ListEntry => changeFiles(step, where, held => without(held, findFileOf(held, fileId) as StoredFile))
