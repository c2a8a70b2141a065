/** Files that entries hold. */
import { type Based, baseOf } from '#contract/base'
import type { StoredFile } from '#contract/files'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { removeFileFromEntry, updateFileOfEntry } from '#shared/entries/files'
import { typeNameOf } from '#shared/entries/rules'
import { TavrikError } from '#shared/errors/errors'
import { mergeValues } from '#shared/utils/merge'
import { toFileName } from '../../files/records'
import { findChangeable } from '../../files/rights'
import { findReplacedName } from '../../lists/replaced-name'
import type { WriteContext } from '../../rights/rights'
import { changeEntries } from '../step'
import { getVisibleList, type VisibleList } from '../visible-list'

export function requireFilesField({ elementsByUuid }: VisibleList, uuid: string): void {
  if (elementsByUuid[uuid]?.elementcategory !== elementcategoriesByName.Files.id)
    throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
}

interface Renaming extends Based {
  listId: number
  elementUuid: string
  fileId: number
  updateParams: object
}
function readName({ fileName }: Partial<StoredFile>): string | undefined {
  return typeof fileName === 'string' ? toFileName(fileName).trim() : undefined
}
/** For every entry that shows it there. */
export function renameFile(writing: WriteContext, { listId, elementUuid, fileId, updateParams, ...change }: Renaming) {
  const given = readName(updateParams)
  if (!given) throw new TavrikError('API_VALIDATION_FAILED', 'A file needs a name')
  const { file, listIds } = findChangeable(writing, fileId)
  if (!listIds.includes(listId)) throw new TavrikError('FORBIDDEN')
  const { id } = file
  const { values, undoes } = baseOf(change)
  const base = { values: values && { name: readName(values) }, undoes }
  const before = { name: file.fileName }
  const after = mergeValues(before, { name: given }, base)
  const sight = getVisibleList(writing, listId)
  requireFilesField(sight, elementUuid)
  const holders = [...sight.list.values()].filter(entry => entry[`${elementUuid}_files`]?.includes(id))
  if (holders.length && !holders.some(sight.sees)) throw new TavrikError('NOT_FOUND')
  writing.database
    .prepare('UPDATE files SET fileName = ?, updated_at = ? WHERE id = ?')
    .run(after.name, writing.now, id)
  const { changes } = changeEntries(writing, step => {
    for (const { uuid } of holders)
      updateFileOfEntry(step, { listId, uuid, elementUuid, fileId, updateParams: { fileName: after.name } })
  })
  return { changes, replaced: findReplacedName({ base }, before, after) }
}

/** A deleted file is gone for everybody, also from entries and fields that whoever deletes it doesn't see. */
export function removeDeletedFile(writing: WriteContext, { listId, fileId }: Pick<Renaming, 'listId' | 'fileId'>) {
  const { list } = getVisibleList(writing, listId)
  const fields = list.elements.filter(element => typeNameOf(element) === 'Files')
  return changeEntries(writing, step => {
    for (const entry of [...list.values()]) {
      for (const { uuid: elementUuid } of fields) {
        if (!entry[`${elementUuid}_files`]?.includes(fileId)) continue
        removeFileFromEntry(step, { listId, uuid: entry.uuid, elementUuid, fileId })
      }
    }
  })
}
