/** Files that entries hold. */
import { type Based, baseOf } from '#contract/base'
import type { AllId } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { findFileOf, removeFileFromEntry, updateFileOfEntry } from '#shared/entries/files'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { mergeValues } from '#shared/utils/merge'
import { copyFile } from '../../files/receive'
import { findHolds, toFileName } from '../../files/records'
import { findChangeable } from '../../files/rights'
import { findReplacedName } from '../../lists/replaced-name'
import type { WriteContext } from '../../rights/rights'
import type { Runtime } from '../../runtime'
import { changeEntries } from '../step'
import { getVisibleList, type VisibleList } from '../visible-list'

/**
 * A uuid that the visible list doesn't have and a field of another category end in the same error,
 * so whoever gets past this can rely on a files field.
 */
export function requireFilesField({ elementsByUuid }: VisibleList, uuid: string): void {
  if (elementsByUuid[uuid]?.elementcategory !== elementcategoriesByName.Files.id)
    throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
}

interface Renaming extends Based {
  listId: number
  /** Without it, for every entry of the list that shows the file there. */
  listEntryUuid?: string | undefined
  elementUuid: string
  fileId: AllId
  /**
   * Only `fileName` is read from it.
   */
  updateParams: object
}
/**
 * Gives undefined for anything but a string, and an empty string if trimming leaves nothing.
 * `renameFile` refuses both as a new name.
 */
function readName({ fileName }: Partial<StoredFile>): string | undefined {
  return typeof fileName === 'string' ? toFileName(fileName).trim() : undefined
}
/** What else names the file goes on with the name that it had: others may read it there. */
export function renameFile(
  writing: WriteContext & { runtime: Runtime },
  { listId, listEntryUuid, elementUuid, fileId, updateParams, ...change }: Renaming,
) {
  const sight = getVisibleList(writing, listId)
  requireFilesField(sight, elementUuid)
  const findHeld = (entry: ListEntry) => findFileOf(entry[`${elementUuid}_filesData`], fileId)
  const entry = listEntryUuid === undefined ? undefined : sight.getEntry(listEntryUuid)
  // If the named entry holds the file, the id found there is used, otherwise the one given.
  const { file, listIds } = findChangeable(writing, (entry && findHeld(entry)?.id) ?? fileId)
  if (!listIds.includes(listId)) throw new TavrikError('FORBIDDEN')
  // A named entry is the only possible holder. Without one, all entries of the list that show the
  // file in this field count, including those that the caller doesn't see.
  const holders = (entry ? [entry] : [...sight.list.values()]).filter(findHeld)
  // One holder in sight is enough, and the unseen ones are then renamed along with it. A named
  // entry without the file is refused. If no entry is named and none holds the file, the renaming
  // goes on and touches only the file's own record.
  if ((entry || holders.length) && !holders.some(sight.sees)) throw new TavrikError('NOT_FOUND')
  const given = readName(updateParams)
  if (!given) throw new TavrikError('API_VALIDATION_FAILED', 'A file needs a name')
  const { values, undoes } = baseOf(change)
  const base = { values: values && { name: readName(values) }, undoes }
  const before = { name: file.fileName }
  const after = mergeValues(before, { name: given }, base)
  const replaced = findReplacedName({ base }, before, after)
  const fileName = after.name
  // Compares the merged name, not the given one. If it equals the stored name, nothing is written,
  // but `replaced` still goes back.
  if (fileName === file.fileName) return { file, changes: [], replaced }
  const isOtherField = (part: string) =>
    sight.list.elements.some(
      element => element.uuid === part && part !== elementUuid && typeNameOf(element) === 'Files',
    )
  // Counts what this renaming doesn't cover: a holder that is no entry, an entry outside
  // `holders`, or another files field of the list. Say entries 1 and 2 both show the file: a
  // renaming for entry 1 alone finds entry 2 elsewhere, while one for the whole list covers both.
  const isElsewhere = findHolds(writing.database, file.id).some(
    ({ holder, holderId, part }) =>
      holder !== 'entries' || !holders.some(({ id }) => id === holderId) || isOtherField(part),
  )
  // In that example entry 1 gets a copy with the new name and entry 2 keeps the old file. Without
  // holders there is nothing to which a copy could go, so the record is renamed itself.
  const copy = holders.length && isElsewhere ? copyFile(writing, file, { fileName, listId }) : undefined
  if (!copy)
    writing.database
      .prepare('UPDATE files SET fileName = ?, updated_at = ? WHERE id = ?')
      .run(fileName, writing.now, file.id)
  const { changes } = changeEntries(writing, step => {
    // The entries still know the file by its old id, so that one is looked for even when the
    // values of a copy are put in its place.
    for (const { uuid } of holders)
      updateFileOfEntry(step, { listId, uuid, elementUuid, fileId: file.id, updateParams: copy ?? { fileName } })
  })
  return { file: copy ?? { ...file, fileName }, changes, replaced }
}

/** A deleted file is gone for everybody, also from entries and fields that whoever deletes it doesn't see. */
export function removeDeletedFile(writing: WriteContext, { listId, fileId }: { listId: number; fileId: number }) {
  const { list } = getVisibleList(writing, listId)
  const fields = list.elements.filter(element => typeNameOf(element) === 'Files')
  return changeEntries(writing, step => {
    // Goes through an array made beforehand, since the removals write to entries of the same list
    // during the loop.
    for (const entry of [...list.values()]) {
      for (const { uuid: elementUuid } of fields) {
        // The same file can be in several fields of an entry, so finding it in one doesn't end the
        // search. Fields without it are left unwritten.
        if (!entry[`${elementUuid}_files`]?.includes(fileId)) continue
        removeFileFromEntry(step, { listId, uuid: entry.uuid, elementUuid, fileId })
      }
    }
  })
}
