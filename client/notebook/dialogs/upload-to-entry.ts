import { peek, type Scope } from '#client/core'
import type { SelectedFile } from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import { TavrikError } from '#shared/errors/errors'

/** In the notebook's own field for files. */
export async function uploadToEntry(
  scope: Scope,
  { listId, uuid }: ListEntry,
  files: readonly SelectedFile[],
): Promise<StoredFile[]> {
  const element = peek(scope.service('QuillbrookEntriesService').filesElement$)
  if (!element) throw new TavrikError('LIST_ELEMENT_NOT_FOUND')
  const stored = await scope.service('TavrikFileUploadService').uploadFilesForEntry({
    listId,
    entryUUID: uuid,
    elementUUID: element.uuid,
    files,
    returnUploadedFiles: true,
  })
  return stored.slice(-files.length)
}
