import { unionBy } from 'es-toolkit'
import { component, directive, keepTrying, type Observable, ObservableValue, peek, text } from '#client/core'
import { FileBadge } from '#client/lists'
import { Button, FileInput, fileDragAndDrop, isConfirmed, type MenuItems, Notice } from '#client/ui'
import type { FoundFiles, StoredFile } from '#contract/files'
import type { Workspace } from '#contract/lists'
import { cardsClass, FoldingSection, SkeletonCards } from '../frame'

const firstPage = 25
const nextPage = 500

/** The files of a workspace and of its lists, newest first. */
export const Files = component<{ workspace$: Observable<Workspace> }>(
  'tavrikWorkspaceFiles',
  ({ workspace$ }, scope) => {
    const store = scope.service('TavrikStore')
    const access = scope.service('UserAccessService')
    const workspaceId = peek(workspace$).id
    const found$ = ObservableValue<FoundFiles | undefined>(undefined)
    const progress$ = ObservableValue<'idle' | 'loading' | 'failed'>('idle')
    const may = (permission: 'createListFiles' | 'deprecateListFiles') =>
      access.hasPermissionsInResource({ workspaceId, permissions: [permission] })

    const loadMore = () => {
      if (peek(progress$) !== 'loading') loadPage()
    }
    const loadPage = keepTrying(scope, async () => {
      progress$.setValue('loading')
      const listIds = (peek(workspace$).lists ?? []).flatMap(({ id }) => id ?? [])
      const skip = peek(found$)?.files.length ?? 0
      const page = await store
        .globalFiles()
        .load({ workspaceIds: [workspaceId], listIds, skip, limit: skip ? nextPage : firstPage })
        .catch(error => {
          progress$.setValue('failed')
          throw error
        })
      // What others have uploaded meanwhile pushes files into the next page that are here already.
      found$.setValue({
        total: page.total,
        files: unionBy(peek(found$)?.files ?? [], page.files, ({ uuid }) => uuid),
      })
      progress$.setValue('idle')
    })
    loadMore()

    function change(update: (files: StoredFile[]) => StoredFile[]): void {
      const { files: before = [], total = 0 } = peek(found$) ?? {}
      const files = update(before)
      found$.setValue({ files, total: total + files.length - before.length })
    }
    /** One by one, so that those that arrive are shown when another fails. The shell says which did. */
    function upload(files: File[]): void {
      const uploads = files.map(async file => {
        const stored = await scope
          .service('TavrikFileUploadService')
          .uploadFilesForWorkspace({ workspaceId, files: [file], purpose: 'place' })
        change(shown => unionBy(stored, shown, ({ uuid }) => uuid))
      })
      void scope
        .service('ToastService')
        .createSpinner(Promise.allSettled(uploads), { title: text('FILES.UPLOAD.UPLOADING_FILE') })
    }
    async function remove({ id: fileId, fileName: name }: StoredFile): Promise<void> {
      const question = { title: text('FOLDER.DELETE_FILE.TITLE', { name }), text: text('FOLDER.DELETE_FILE.TEXT') }
      if (!(await isConfirmed(scope.service('TavrikConfirmService').confirmDelete(question)))) return
      const [{ status }] = await Promise.allSettled([
        store.dispatch(store.workspace({ id: workspaceId }).deleteFile({ fileId })),
      ])
      if (status === 'fulfilled') change(shown => shown.filter(({ id }) => id !== fileId))
    }
    // Those of a list belong to its entries, and go with them.
    const itemsOf = (file: StoredFile): MenuItems => [
      file.listId === null &&
        may('deprecateListFiles') && {
          title: text('BUTTONS.DELETE'),
          icon: 'trash',
          isDanger: true,
          onPress: () => remove(file),
        },
    ]
    const takesFiles = directive(fileDragAndDrop(scope, upload, { addOverlay: true }))

    function drawState({ files, total }: FoundFiles) {
      const progress = progress$.getValue()
      if (progress === 'failed' && !store.isOnline$.getValue())
        return <p class="tavrik-workspaces__note">{text('FOLDER.FILES_OFFLINE')}</p>
      if (progress === 'failed') {
        const tryAgain = (
          <Button size="s" onPress={loadMore}>
            {text('UI.LOADED.TRY_AGAIN')}
          </Button>
        )
        return (
          <Notice kind="error" action={tryAgain}>
            {text('FOLDER.FILES_FAILED')}
          </Notice>
        )
      }
      if (!found$.getValue())
        return (
          <div class="ui-waiting">
            <SkeletonCards count={2} />
          </div>
        )
      if (!total) return <p class="tavrik-workspaces__note">{text('FOLDER.NO_FILES')}</p>
      return (
        files.length < total && (
          <Button isBusy={progress === 'loading'} onPress={loadMore}>
            {text('FOLDER.MORE_FILES')}
          </Button>
        )
      )
    }

    return () => {
      const [found = { files: [], total: 0 }, canUpload] = [found$.getValue(), may('createListFiles')]
      const uploader = canUpload && (
        <FileInput kind="quiet" icon="upload" allowMultiple onChange={upload}>
          {text('FOLDER.UPLOAD')}
        </FileInput>
      )
      return (
        <div ref={canUpload ? takesFiles : undefined}>
          <FoldingSection title={text('FOLDER.FILES')} count={found.total} more={uploader}>
            <div class={cardsClass}>
              {found.files.map(file => (
                <FileBadge
                  key={file.uuid}
                  file={file}
                  files={found.files}
                  moreItems={() => itemsOf(file)}
                  onDeleted={({ id }) => change(shown => shown.filter(each => each.id !== id))}
                />
              ))}
            </div>
            {drawState(found)}
          </FoldingSection>
        </div>
      )
    }
  },
)
