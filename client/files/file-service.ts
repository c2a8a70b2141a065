/** `TavrikFileService`: everything that screens do with files. What kind something is, where it lies, and how it gets here or into a preview. */
import { isCancel, type Needs } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { ListElement } from '#contract/lists'
import { validateParameters } from '#shared/utils/validate'
import { makeFileKinds } from './kinds'
import { makePastedFiles, shouldPastedFilesBeIgnored, shouldPastedTextBeIgnored } from './pasted-files'
import type { FilePreviewInput } from './preview/preview-input'
import * as readers from './read-files'
import { makeTransfers } from './transfers'

/**
 * Taken from the factory, so a method added to what that returns is part of the type at once.
 */
export type FileService = ReturnType<typeof makeFileService>

declare module '#client/core' {
  interface Services {
    TavrikFileService: FileService
  }
}

const previewDescription = {
  file: { type: 'object' },
  files: { type: ['array', 'null'], default: null },
  handleAnnotations: { type: ['function', 'absent'] },
  onDeleted: { type: ['function', 'absent'] },
  entry: { type: ['object', 'null'], default: null },
  element: { type: ['object', 'null'], default: null },
} as const
/**
 * Later keys replace those of the spread: `entry` and `element` lose their null and its default,
 * while `file` gains both, because a field can be opened without naming one of its files.
 */
const elementPreviewDescription = {
  ...previewDescription,
  file: { type: ['object', 'null'], default: null },
  element: { type: 'object' },
  entry: { type: 'object' },
} as const

interface ElementPreview extends Pick<FilePreviewInput, 'handleAnnotations'> {
  file?: StoredFile | null
  entry: ListEntry
  element: Pick<ListElement, 'uuid'>
}

type Dependencies = Needs<
  | 'TavrikUrlService'
  | 'HttpService'
  | 'DesktopShell'
  | 'DeviceShell'
  | 'Injector'
  | 'FormatService'
  | 'globals'
  | 'TavrikUiDialogService'
  | 'TavrikConfirmService'
  | 'ToastService'
>

/**
 * Kinds and transfers are built once from the same needs and spread into one object. Names must
 * differ among them, as a later spread replaces an earlier method without a word.
 */
export function makeFileService(needed: Dependencies) {
  const { TavrikUiDialogService } = needed
  const kinds = makeFileKinds(needed)
  const transfers = makeTransfers(needed)

  /** Resolves with the reason why the preview was closed. After "file-deleted" one is gone: `onDeleted` hears which. */
  async function openPreview(given: FilePreviewInput & { file: StoredFile }): Promise<string | undefined> {
    const input = validateParameters(given, previewDescription) as unknown as FilePreviewInput
    // A file leaves for another app only if the device can open it, it is no link, and no preview
    // mode fits. In the mobile app a stored PDF goes this way too, because its mode is null there.
    const isForDevice = transfers.canOpenOnDevice() && !given.file.provider && !kinds.canPreviewFile(given.file)
    if (isForDevice) return transfers.openOnDevice(given.file).then(() => undefined)
    // `canAnnotate` comes after the spread and follows from the handler alone, so the dialog
    // cannot be told one thing and given another.
    return TavrikUiDialogService.createDialog('TavrikUiFilePreviewDialog', {
      ...input,
      canAnnotate: input.handleAnnotations !== undefined,
    })
      .open()
      .catch(reason => {
        // Also closed when another screen took its place.
        if (isCancel(reason)) return typeof reason === 'string' ? reason : undefined
        // What is no cancel is a real failure and has to reach the caller.
        throw reason
      })
  }
  /** Of the files in one field of an entry. */
  async function openPreviewForElement(given: ElementPreview): Promise<string | undefined> {
    const { entry, element, file, handleAnnotations } = validateParameters(
      given,
      elementPreviewDescription,
    ) as unknown as ElementPreview
    // The key is made of the uuid of the field: for "e1" it is "e1_filesData". A field that never
    // had files gives an empty list.
    const files = (entry[`${element.uuid}_filesData`] ?? []) as StoredFile[]
    // A file that was named wins over the first of the field.
    return openPreview({ file: (file ?? files[0]) as StoredFile, files, entry, handleAnnotations })
  }

  return {
    ...kinds,
    ...transfers,
    ...readers,
    File,
    // Each address keeps its blob in memory until it is revoked, which is left to the caller.
    createObjectURL: (blob: Blob): string => URL.createObjectURL(blob),
    openPreview,
    openPreviewForElement,
    shouldPastedFilesBeIgnored,
    shouldPastedTextBeIgnored,
    onFilesPasted: makePastedFiles(),
  }
}
