import { copyToClipboardWithToast, device, directive, ObservableValue, peek, text } from '#client/core'
import { DynamicComponent, describeError, nameError, type PropsOf } from '#client/shell'
import {
  Button,
  classes,
  DialogHeader,
  defineDialog,
  Empty,
  iconOf,
  Loaded,
  load,
  type MenuItems,
  MenuToggle,
  Spinner,
} from '#client/ui'
import type { StoredFile } from '#contract/files'
import type { List } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { CloseButton } from './close-button'
import { FileContent } from './file-content'
import { mayDeleteFile } from './file-rights'
import type { FilePreviewInput } from './preview-input'
import { fileBeside } from './steps'
import { swipeToStep } from './swipe-to-step'

/** In bytes. A larger file is fetched only when somebody asks for it. */
const maxFileSize = 10 * 1024 * 1024

type Content = { is: 'blob'; blob: Blob } | { is: 'large' } | { is: 'unavailable' }

/** Looks at stored files, one after the other. Resolves with the reason for which it was closed: "file-deleted" after a deletion. */
export const TavrikUiFilePreviewDialog = defineDialog<FilePreviewInput, string | undefined>(
  'TavrikUiFilePreviewDialog',
  {
    isForm: false,
    windowClassNames: ['tavrik-ui-dialog-window--full-screen'],
    dialogClassNames: ['tavrik-file-preview-dialog'],
  },
  (input, scope, $dialog) => {
    const service = scope.service('TavrikFileService')
    const urls = scope.service('TavrikUrlService')
    const toasts = scope.service('ToastService')
    const events = scope.service('TavrikGlobalEventService')
    const files = input.files$.getValue() ?? []
    const first = input.file$.getValue() ?? files[0]
    const entry = input.entry$.getValue()
    const file$ = ObservableValue(first)
    /** Holds for one file only. */
    const isLargeWanted$ = ObservableValue(false)
    $dialog.setCloseHandler(({ reasonToClose, resolve }) => resolve(reasonToClose))

    const content = load(scope, [file$, isLargeWanted$], async (file, isLargeWanted): Promise<Content> => {
      const mode = file && !file.provider ? service.getPreviewMode(file) : null
      if (!file || !mode) return { is: 'unavailable' }
      if ((file.size ?? 0) > maxFileSize && !isLargeWanted) return { is: 'large' }
      return { is: 'blob', blob: await service.downloadFileAsBlob(file, mode === 'audio' ? { format: 'mp3' } : {}) }
    })
    const canDelete$ = scope.AsyncComputedObservableValue(
      [file$],
      file => file !== undefined && mayDeleteFile(scope, file, file === first ? entry : null),
      false,
    )

    const canStep = fileBeside(files, first, 1) !== undefined
    function step(by: 1 | -1): void {
      const next = fileBeside(files, peek(file$), by)
      if (!next) return
      isLargeWanted$.setValue(false)
      file$.setValue(next)
    }
    const swipes = canStep ? directive(swipeToStep(scope, step)) : undefined
    if (canStep) stepByKeys()
    function stepByKeys(): void {
      const identifier = `tavrik-ui-file-preview-dialog-${$dialog.id}`
      const ways: Readonly<Record<string, 1 | -1>> = { ArrowRight: 1, ArrowLeft: -1 }
      const isStep = (event: Event): event is KeyboardEvent =>
        event instanceof KeyboardEvent && event.type === 'keydown' && event.key in ways
      // The dialog asks for the keyboard as it opens, and must come first.
      scope.after(0, () => scope.own(events.requestExclusiveKeyListenerAccess(identifier, isStep)))
      scope.listen<KeyboardEvent>(document, 'keydown', event => {
        // A player winds with these keys.
        const isPlayer = event.composedPath().some(target => target instanceof HTMLMediaElement)
        if (isPlayer || !isStep(event) || !events.hasKeyListenerAccess(identifier, event)) return
        event.preventDefault()
        step(ways[event.key] as 1 | -1)
      })
    }

    const addressOf = (file: StoredFile) =>
      file.provider ? (file.fileUrl ?? '') : urls.getAbsolutePath(service.fileUrl(file))
    const isBusy$ = ObservableValue(false)
    async function once(transfer: () => Promise<unknown>): Promise<void> {
      if (peek(isBusy$)) return
      isBusy$.setValue(true)
      try {
        await transfer()
      } finally {
        isBusy$.setValue(false)
      }
    }
    const download = (file: StoredFile) => once(() => service.downloadFile(file).promise)
    async function deleteFile(file: StoredFile): Promise<void> {
      const question = scope.service('TavrikConfirmService').confirmAsBoolean({
        title: text('FILES.PREVIEW.DELETE_FILE_TITLE', { fileName: file.fileName }),
        text: text('FILES.PREVIEW.DELTE_FILE_MESSAGE'),
        okButtonText: text('BUTTONS.DELETE'),
        okButtonClass: 'tavrik-button--danger',
      })
      if (!(await question)) return
      const { workspace, dispatch } = scope.service('TavrikStore')
      try {
        if (file.workspaceId === null)
          await service.deprecateFile({ fileId: file.id, listId: file.listId ?? undefined })
        else
          await dispatch(workspace({ id: file.workspaceId }).deleteFile({ fileId: file.id }), {
            manualErrorHandling: true,
            waitForServerResponse: true,
          })
      } catch (cause) {
        const error = TavrikError.from(cause)
        console.error('File could not be deleted:', file, error)
        toasts.create({
          type: 'error',
          title: nameError(error),
          message: describeError(error),
          showOkayButton: true,
        })
        return
      }
      input.onDeleted(file)
      await $dialog.finish('file-deleted')
    }
    async function annotate(file: StoredFile): Promise<void> {
      const transformResult = ({ file: annotated }: { file: File }) =>
        input.handleAnnotations({ file: annotated, original: file, filePreviewDialog: $dialog })
      await scope
        .service('TavrikUiDialogService')
        .show('TavrikUiDrawDialog', { backgroundImageUrl: addressOf(file), transformResult })
    }

    const actionsFor = (file: StoredFile): MenuItems => [
      service.canBeShownAsImage(file) &&
        input.canAnnotate$.getValue() && {
          title: text('FILES.PREVIEW.ANNOTATE'),
          icon: 'scribble',
          onPress: () => void annotate(file),
        },
      !file.provider && { title: text('FILES.PREVIEW.DOWNLOAD'), icon: 'download', onPress: () => void download(file) },
      !file.provider &&
        service.canShareFiles() && {
          title: text('FILES.PREVIEW.SHARE'),
          icon: 'share',
          onPress: () => void once(() => service.shareFile(file)),
        },
      {
        title: text('FILES.PREVIEW.OPEN_IN_NEW_TAB'),
        icon: 'external-link',
        onPress: () => urls.openInNewTab(addressOf(file)),
      },
      {
        title: text('FILES.PREVIEW.COPY_LINK'),
        icon: 'link',
        onPress: () => void copyToClipboardWithToast(addressOf(file), toasts),
      },
      canDelete$.getValue() && {
        title: text('BUTTONS.DELETE'),
        icon: 'trash',
        isDanger: true,
        onPress: () => void deleteFile(file),
      },
    ]
    /** On phones they lie in a menu: beside the title there is room for one button. */
    const drawActions = (file: StoredFile) => {
      const items = () => actionsFor(file)
      if (device.isPhone) {
        return (
          <MenuToggle items={items}>
            <Button kind="quiet" icon="dots" label={text('FILES.PREVIEW.MORE')} />
          </MenuToggle>
        )
      }
      return items().map(
        item =>
          item &&
          item !== 'line' && (
            <Button
              key={item.title}
              kind={item.isDanger ? 'quiet-danger' : 'quiet'}
              icon={item.icon}
              label={item.title}
              onPress={item.onPress}
            />
          ),
      )
    }
    const drawStep = (by: 1 | -1) => (
      <Button
        class={classes('tavrik-file-preview-dialog__step', by > 0 && 'tavrik-file-preview-dialog__step--next')}
        kind="quiet"
        size="l"
        icon={by > 0 ? 'chevron-right' : 'chevron-left'}
        label={text(by > 0 ? 'FILES.PREVIEW.NEXT' : 'FILES.PREVIEW.PREVIOUS')}
        repeats
        onPress={() => step(by)}
      />
    )
    const drawDownload = (file: StoredFile) => (
      <Button kind="primary" onPress={() => (file.provider ? urls.openInNewTab(addressOf(file)) : void download(file))}>
        {text(file.provider ? 'FILES.PREVIEW.OPEN_IN_NEW_TAB' : 'FILES.PREVIEW.DOWNLOAD')}
      </Button>
    )
    function drawContent(file: StoredFile, shown: Content) {
      if (shown.is === 'blob') return <FileContent blob={shown.blob} file={file} action={drawDownload(file)} />
      if (shown.is === 'large') {
        return (
          <Empty icon="file-alert" title={text('FILES.PREVIEW.LARGE')} text={service.formatFileSize(file.size ?? 0)}>
            <Button kind="primary" onPress={() => isLargeWanted$.setValue(true)}>
              {text('FILES.PREVIEW.LOAD_LARGE')}
            </Button>
          </Empty>
        )
      }
      return (
        <Empty icon={iconOf(service.getIconForFile(file))} title={text('FILES.PREVIEW.NOT_AVAILABLE')}>
          {drawDownload(file)}
        </Empty>
      )
    }

    /** To which the first file belongs. */
    const entryCard$ = ObservableValue<PropsOf<'tavrik-badge'> | undefined>(undefined)
    if (entry && scope.service('appConfig').get('TavrikUiFilePreviewDialog.renderEntryAsBadge')) {
      const showCard = (list: List) =>
        entryCard$.setValue({ list$: ObservableValue(list), entry$: ObservableValue(entry), oneLine: true })
      void scope
        .service('WorkspacesAndListsLiveCache')
        .getList({ id: entry.listId })
        .then(showCard, () => {})
    }
    const leave = <CloseButton $dialog={$dialog} />

    return () => {
      const file = file$.getValue()
      if (!file) return <DialogHeader title={text('FILE')} />
      const isDark = service.canBeShownAsImage(file)
      const entryCard = entryCard$.getValue()
      return (
        <>
          <DialogHeader title={input.filename$.getValue() ?? file.fileName} cancel={leave} submit={drawActions(file)} />
          <div
            ref={swipes}
            class={classes('tavrik-file-preview-dialog__content', isDark && 'tavrik-file-preview-dialog--dark')}
          >
            {canStep && drawStep(-1)}
            <Loaded of={content} skeleton={<Spinner />}>
              {shown => drawContent(file, shown)}
            </Loaded>
            {canStep && drawStep(1)}
          </div>
          <footer class="tavrik-file-preview-dialog__foot">
            {entryCard && file === first && (
              <div class="tavrik-file-preview-dialog__entry">
                <DynamicComponent component="tavrik-badge" attributes={entryCard} />
              </div>
            )}
            <span class="ui-muted">{service.getFileInfoString(file)}</span>
          </footer>
        </>
      )
    }
  },
)

declare module '#client/ui' {
  interface Dialogs {
    TavrikUiFilePreviewDialog: typeof TavrikUiFilePreviewDialog
  }
}
