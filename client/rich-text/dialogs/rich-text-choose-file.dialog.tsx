import { ObservableValue, peek, text } from '#client/core'
import { followUploads, UploadRow } from '#client/files'
import {
  DialogContent,
  DialogHeader,
  defineDialog,
  Empty,
  FilesSelect,
  iconOf,
  ListRow,
  ListSection,
  List as Rows,
  type SelectedFile,
} from '#client/ui'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { List, ListElement } from '#contract/lists'
import { typeNameOf } from '#shared/entries/rules'

interface ChooseFileInput {
  list: List
  listEntry: ListEntry
}

/** One of the files that an entry holds, or one that is added to it now. */
export const RichTextChooseFileDialog = defineDialog<ChooseFileInput, StoredFile>(
  'RichTextChooseFileDialog',
  { isForm: false },
  ({ listEntry$ }, scope, $dialog) => {
    const store = scope.service('TavrikStore')
    const service = scope.service('TavrikFileService')
    const { listId, uuid } = listEntry$.getValue()
    const entry$ = ObservableValue(listEntry$.getValue())
    const elements$ = scope.AsyncComputedObservableValue(
      [],
      () => store.elements({ listId }).load(),
      [] as readonly ListElement[],
    )
    scope.own(store.entry({ listId, uuid }).subscribe(entry => entry && entry$.setValue(entry)))
    const fields$ = scope.ComputedObservableValue(() =>
      elements$
        .getValue()
        .filter(element => typeNameOf(element) === 'Files')
        .map(element => element.uuid),
    )
    const files$ = scope.ComputedObservableValue(() =>
      fields$.getValue().flatMap(field => (entry$.getValue()[`${field}_filesData`] ?? []) as StoredFile[]),
    )
    const uploads$ = followUploads(scope, entry$, fields$)
    $dialog.setCloseHandler(({ reject }) => reject())

    async function upload(files: readonly SelectedFile[]): Promise<void> {
      const [elementUUID] = peek(fields$)
      if (!elementUUID) return
      const stored = await scope
        .service('TavrikFileUploadService')
        .uploadFilesForEntry({ listId, entryUUID: uuid, elementUUID, files, returnUploadedFiles: true })
        .catch(() => [])
      if (files.length === 1 && stored[0]) await $dialog.finish(stored[0])
    }
    return () => (
      <>
        <DialogHeader title={text('ELEMENTCATEGORIES.FILES')} />
        <DialogContent>
          {fields$.getValue().length > 0 && <FilesSelect allowMultiple onFilesSelected={files => void upload(files)} />}
          {!files$.getValue().length && !uploads$.getValue().length && (
            <Empty icon="paperclip" title={text('RICH_TEXT_EDITOR.NO_FILES')} />
          )}
          <Rows>
            <ListSection>
              {files$.getValue().map(file => (
                <ListRow
                  key={file.id}
                  icon={iconOf(service.getIconForFile(file))}
                  title={file.fileName}
                  subTitle={service.getFileInfoString(file)}
                  onPress={() => void $dialog.finish(file)}
                />
              ))}
              {uploads$.getValue().map(each => (
                <UploadRow key={each.uuid} upload={each} />
              ))}
            </ListSection>
          </Rows>
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    RichTextChooseFileDialog: typeof RichTextChooseFileDialog
  }
}
