/**
 * `TavrikFileUploadService`: stores what people have selected. Uploads wait in the store's queue, also offline; links
 * need the server at once.
 */
import { type Needs, text } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { UploadPurpose } from '#contract/place-values'
import type { DispatchOptions } from '#contract/store'
import { createUUID } from '#shared/utils/random'
import { isFileLink, isUpload, type SelectedFile } from './selected-file'

interface Upload
  extends Pick<DispatchOptions, 'dependentOnTransactionId' | 'waitForServerResponse' | 'manualErrorHandling'> {
  showToast?: boolean
  addToUndoStack?: boolean
}
interface ForEntry extends Upload {
  listId: number
  entryUUID: string
  elementUUID: string
  files: readonly SelectedFile[]
}

export interface FileUploadService {
  /** For backgrounds and pictures. Shows a toast unless it is told not to. */
  uploadUserFile(given: Upload & { file: File }): Promise<StoredFile>
  /** A failure is the caller's to show, unless `manualErrorHandling` is false. */
  uploadFilesForEntry(given: ForEntry & { returnUploadedFiles: true }): Promise<StoredFile[]>
  uploadFilesForEntry(given: ForEntry): Promise<ListEntry>
  /** Workspaces hold no links. */
  uploadFilesForWorkspace(
    given: Upload & { workspaceId: number; files: readonly SelectedFile[]; purpose: UploadPurpose },
  ): Promise<StoredFile[]>
}

declare module '#client/core' {
  interface Services {
    TavrikFileUploadService: FileUploadService
  }
}

/** Of an upload that only waits in the queue there is no answer yet. */
interface Step {
  changed: ListEntry | null
  uuids: string[]
}

/** The priority that goes behind the person's other changes. */
const last = -1

/**
 * Only the server makes the record of a file, so whoever answers with records waits for it. Not inside a transaction:
 * its end would never come.
 */
const waits = ({ waitForServerResponse, dependentOnTransactionId }: Upload): boolean =>
  waitForServerResponse ?? !dependentOnTransactionId

export function makeUploadService({
  TavrikStore,
  ToastService,
  HttpService,
}: Needs<'TavrikStore' | 'ToastService' | 'HttpService'>): FileUploadService {
  async function withToast<T>(isShown: boolean | undefined, work: () => Promise<T>): Promise<T> {
    const toast = isShown
      ? ToastService.create({ title: text('FILES.UPLOAD.UPLOADING_FILE'), showSpinner: true, onClick: false })
      : undefined
    return work().finally(() => toast?.dismiss())
  }

  async function storeInEntry(given: ForEntry & { returnUploadedFiles?: boolean }): Promise<ListEntry | StoredFile[]> {
    const {
      listId,
      entryUUID,
      elementUUID,
      files,
      manualErrorHandling = true,
      dependentOnTransactionId,
      addToUndoStack,
      returnUploadedFiles,
    } = given
    const identifiers = { listId, uuid: entryUUID }
    const entry = TavrikStore.entry(identifiers)
    const options = {
      dependentOnTransactionId,
      ...(addToUndoStack !== undefined && { addToUndoStack }),
      // Whoever chooses several at once takes them back at once.
      ...(files.length > 1 && { undoAs: { step: createUUID() } }),
      waitForServerResponse: returnUploadedFiles ? waits(given) : given.waitForServerResponse,
    }
    const uploads = files.filter(isUpload).map(file => ({ uuid: createUUID(), file, elementUUID }))
    const links = files.filter(isFileLink)

    async function upload(payload: (typeof uploads)[number]): Promise<Step> {
      return {
        changed: await TavrikStore.dispatch(entry.uploadFile(payload), {
          ...options,
          manualErrorHandling,
          priority: last,
        }),
        uuids: [payload.uuid],
      }
    }
    async function addLinks(): Promise<Step> {
      const stored = await HttpService.ask(
        'POST lists/:listAllId/elements/:elementAllId/fileLinks',
        { files: links },
        { listAllId: listId, elementAllId: elementUUID },
      )
      // Adding writes all ids of the field. Beside an upload it would take that file out again, so it waits behind it.
      const isUploading =
        uploads.length ||
        TavrikStore.getQueuedActionsFor({ resource: 'LIST_ENTRY', identifiers, action: 'UPLOAD_FILE_FOR_LIST_ENTRY' })
          .length
      const action = entry.addFiles({ files: stored, elementUuid: elementUUID })
      return {
        changed: await TavrikStore.dispatch(action, { ...options, priority: isUploading ? last : undefined }),
        uuids: stored.map(({ uuid }) => uuid),
      }
    }
    const steps = await Promise.all([...uploads.map(upload), ...(links.length ? [addLinks()] : [])])
    if (!returnUploadedFiles) return steps.at(-1)?.changed ?? entry.load()
    // Each from the answer of its own step: others may add files meanwhile.
    return steps.flatMap(({ changed, uuids }) =>
      ((changed?.[`${elementUUID}_filesData`] ?? []) as StoredFile[]).filter(({ uuid }) => uuids.includes(uuid)),
    )
  }

  return {
    uploadUserFile: ({ file, showToast = true, ...options }) =>
      withToast(showToast, () =>
        TavrikStore.dispatch(TavrikStore.currentUser().uploadFile({ file }), {
          // What the file is for can be undone. The upload can't, and would keep earlier changes from it.
          addToUndoStack: false,
          ...options,
          waitForServerResponse: waits(options),
        }),
      ),
    uploadFilesForEntry: ((given: ForEntry) =>
      withToast(given.showToast, () => storeInEntry(given))) as FileUploadService['uploadFilesForEntry'],
    uploadFilesForWorkspace({ files, workspaceId, purpose, showToast, ...options }) {
      if (files.some(isFileLink)) {
        ToastService.create({
          type: 'warning',
          title: text('UI.FILES.LINKS_LEFT_OUT'),
          message: text('UI.FILES.ONLY_UPLOADS'),
          showOkayButton: true,
        })
      }
      const upload = (file: File) =>
        TavrikStore.dispatch(TavrikStore.workspace({ id: workspaceId }).uploadFile({ file, purpose }), {
          ...options,
          waitForServerResponse: waits(options),
        })
      return withToast(showToast, () => Promise.all(files.filter(isUpload).map(upload)))
    },
  }
}
