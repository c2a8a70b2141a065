import './files-rows.css'
import { isEqual } from 'es-toolkit'
import { component, directive, type Observable, ObservableValue, peek, text } from '#client/core'
import {
  Button,
  DragHandle,
  FilesSelect,
  fileDragAndDrop,
  iconOf,
  isConfirmed,
  ListRow,
  type MenuItems,
  MenuToggle,
  type SelectedFile,
  Sortable,
  SwipeMenu,
  swipeActions,
} from '#client/ui'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { ListElement } from '#contract/lists'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import { reorderPart } from '#shared/sorting/reorder-part'
import { renameFile } from '../kinds'
import type { AnnotatedFile } from '../preview/preview-input'
import { ImageThumbnail } from '../thumbnails/thumbnails'
import { followUploads } from './queued-uploads'
import { UploadRow } from './upload-rows'

export interface FilesRowsProps {
  element$: Observable<ListElement>
  entry$: Observable<ListEntry>
  readOnly$?: Observable<boolean>
  /** Whoever comes to add files needs no further press. */
  openFileUploadIfEmpty?: boolean
}

/** Its record is gone, or out of reach; its place is not. */
interface DeletedFile {
  id: number
  isDeleted: true
}
type ShownFile = StoredFile | DeletedFile
const isThere = (file: ShownFile): file is StoredFile => !('isDeleted' in file)
const firstShown = 10

/** The files of one field of an entry, and those that are on their way there. */
export const FilesRows = component<FilesRowsProps>('tavrikFilesRows', (props, scope) => {
  const { element$, entry$, readOnly$, openFileUploadIfEmpty$ } = props
  const service = scope.service('TavrikFileService')
  const { dispatch, entry: entryOf } = scope.service('TavrikStore')
  const isReadOnly = () => readOnly$.getValue() === true || isEntryValueReadOnlyForElement(element$.getValue())
  const mayChange = () => !isReadOnly()

  const fileIds$ = scope.DistinctObservableValue(() => entry$.getValue()[`${element$.getValue().uuid}_files`] ?? [])
  const files$ = scope.ComputedObservableValue((): ShownFile[] => {
    const records = (entry$.getValue()[`${element$.getValue().uuid}_filesData`] ?? []) as StoredFile[]
    return fileIds$.getValue().map(id => records.find(file => file.id === id) ?? { id, isDeleted: true })
  })
  const uploads$ = followUploads(
    scope,
    entry$,
    scope.ComputedObservableValue(() => [element$.getValue().uuid]),
  )
  /** For a moment a file can be here while its upload still waits for the answer. */
  const uploadsShown = () => {
    const arrived = new Set(files$.getValue().map(file => isThere(file) && file.uuid))
    return uploads$.getValue().filter(({ payload }) => !arrived.has(payload.uuid))
  }
  const isEmpty = () => !peek(fileIds$).length && !peek(uploads$).length
  const isSelecting$ = ObservableValue(false)
  const limit$ = ObservableValue(firstShown)
  if (openFileUploadIfEmpty$.getValue() && isEmpty()) scope.after(0, () => isSelecting$.setValue(true))

  const entryNow = () => {
    const { listId, uuid } = peek(entry$)
    return entryOf({ listId, uuid })
  }
  const elementUuidNow = () => peek(element$).uuid
  async function upload(files: readonly SelectedFile[]): Promise<void> {
    isSelecting$.setValue(false)
    if (!files.length || !mayChange()) return
    const { listId, uuid: entryUUID } = peek(entry$)
    // One that fails stays in the queue, and is shown here with its error.
    await scope
      .service('TavrikFileUploadService')
      .uploadFilesForEntry({ listId, entryUUID, elementUUID: peek(element$).uuid, files })
      .catch(error => console.error('A file was not uploaded yet', error))
  }
  async function remove(file: ShownFile): Promise<void> {
    const fileName = isThere(file) ? file.fileName : text('FILE')
    const question = {
      title: text('CONTROLS.FILES.DELETE_CONFIRMATION_HEADING', { fileName }),
      text: text('CONTROLS.FILES.DELETE_CONFIRMATION_TEXT'),
    }
    if (!mayChange() || !(await isConfirmed(scope.service('TavrikConfirmService').confirmDelete(question)))) return
    await dispatch(entryNow().deprecateFile({ fileId: file.id, elementUuid: elementUuidNow() }))
  }
  async function rename(file: StoredFile): Promise<void> {
    const typed = scope
      .service('TavrikConfirmService')
      .prompt({ title: text('CONTROLS.FILES.RENAME'), inputValue: file.fileName })
    const fileName = renameFile(file.fileName, await typed.catch(() => ''))
    if (!mayChange() || !fileName || fileName === file.fileName) return
    await dispatch(
      entryNow().updateFile({ fileId: file.id, elementUuid: elementUuidNow(), updateParams: { fileName } }),
    )
  }
  function reorder({ target }: { target: readonly ShownFile[] }): unknown {
    const stored = peek(fileIds$)
    const order = reorderPart(
      stored,
      target.map(({ id }) => id),
    )
    if (!mayChange() || isEqual(order, stored)) return undefined
    const values: EntryValues = {}
    values[`${elementUuidNow()}_files`] = order
    return dispatch(entryNow().update(values))
  }
  function open(file: StoredFile): void {
    const urls = scope.service('TavrikUrlService')
    if (!service.canBePreviewed(file)) {
      urls.openInNewTab(file.fileUrl ?? undefined)
      return
    }
    const handleAnnotations = async ({ file: annotated, filePreviewDialog }: AnnotatedFile) => {
      await upload([annotated])
      await filePreviewDialog.cancel()
    }
    void service.openPreviewForElement({
      file,
      entry: peek(entry$),
      element: peek(element$),
      handleAnnotations: mayChange() ? handleAnnotations : undefined,
    })
  }

  const itemsOf = (file: ShownFile): MenuItems => [
    isThere(file) &&
      !file.provider && {
        title: text('FILES.PREVIEW.DOWNLOAD'),
        icon: 'download',
        onPress: () => void service.downloadFile(file),
      },
    isThere(file) &&
      mayChange() && { title: text('CONTROLS.FILES.RENAME'), icon: 'pencil', onPress: () => void rename(file) },
    'line',
    mayChange() && { title: text('BUTTONS.DELETE'), icon: 'trash', isDanger: true, onPress: () => void remove(file) },
  ]
  const drawFile = (file: ShownFile) => {
    const name = isThere(file) ? file.fileName : text('CONTROLS.FILES.DELETED')
    const hasPicture = isThere(file) && service.canBeShownAsImage(file) && service.hasThumbnail(file)
    return (
      <SwipeMenu right={swipeActions(itemsOf(file))}>
        <ListRow
          class="tavrik-files-rows__file"
          left={hasPicture && <ImageThumbnail file={file} isSmall />}
          icon={hasPicture ? undefined : iconOf(isThere(file) ? service.getIconForFile(file) : 'fa fa-file-o')}
          title={name}
          subTitle={isThere(file) && service.getFileInfoString(file)}
          onPress={isThere(file) ? () => open(file) : undefined}
          actions={
            <>
              <MenuToggle items={() => itemsOf(file)}>
                <Button kind="quiet" icon="dots" label={text('CONTROLS.FILES.MORE', { fileName: name })} />
              </MenuToggle>
              {mayChange() && peek(fileIds$).length > 1 && <DragHandle name={name} />}
            </>
          }
        />
      </SwipeMenu>
    )
  }
  const takesFiles = directive(fileDragAndDrop(scope, files => void upload(files), { addOverlay: true }))

  return () => {
    const files = files$.getValue()
    const limit = limit$.getValue()
    return (
      <section class="tavrik-files-rows" ref={isReadOnly() ? undefined : takesFiles}>
        <Sortable
          items={files.slice(0, limit)}
          keyOf={({ id }) => id}
          axis="y"
          isDisabled={isReadOnly()}
          onDrop={reorder}
        >
          {drawFile}
        </Sortable>
        {files.length > limit && (
          <Button kind="quiet" onPress={() => limit$.setValue(Number.POSITIVE_INFINITY)}>
            {text('CONTROLS.FILES.SHOW_ALL', { count: files.length })}
          </Button>
        )}
        {uploadsShown().map(each => (
          <UploadRow key={each.uuid} upload={each} />
        ))}
        {isSelecting$.getValue() && <FilesSelect allowMultiple onFilesSelected={selected => void upload(selected)} />}
        {!isReadOnly() && (
          <div class="tavrik-files-rows__more">
            <Button
              kind="quiet"
              icon={isSelecting$.getValue() ? 'chevron-up' : 'plus'}
              aria-expanded={isSelecting$.getValue()}
              onPress={() => isSelecting$.setValue(!peek(isSelecting$))}
            >
              {text('CONTROLS.FILES.ADD')}
            </Button>
          </div>
        )}
      </section>
    )
  }
})
