/** `TavrikFileUploadService`: stores what people have selected. Uploads wait in the store's queue, also offline; links need the server at once. */
import { type Needs, text } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { DispatchOptions } from '#contract/store'
import { createUUID } from '#shared/random'
import { isFileLink, isUpload, type SelectedFile } from './selected-file'

interface Upload extends Pick<DispatchOptions, 'dependentOnTransactionId' | 'waitForServerResponse' | 'manualErrorHandling'> {
  showToast?: boolean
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
  uploadFilesForWorkspace(given: Upload & { workspaceId: number; files: readonly SelectedFile[] }): Promise<StoredFile[]>
}

declare module '#client/core' {
  interface Services {
    TavrikFileUploadService: FileUploadService
  }
}

export function makeUploadService({ TavrikStore, ToastService, HttpService }: Needs<'TavrikStore' | 'ToastService' | 'HttpService'>): FileUploadService {
  async function withToast<T>(isShown: boolean | undefined, work: () => Promise<T>): Promise<T> {
    const toast = isShown ? ToastService.create({ title: text('FILES.UPLOAD.UPLOADING_FILE'), showSpinner: true, onClick: false }) : undefined
    return work().finally(() => toast?.dismiss())
  }

  async function storeInEntry(given: ForEntry & { returnUploadedFiles?: boolean }): Promise<ListEntry | StoredFile[]> {
    const { listId, entryUUID, elementUUID, files, manualErrorHandling = true, dependentOnTransactionId, waitForServerResponse } = given
    const entry = TavrikStore.entry({ listId, uuid: entryUUID })
    const options = { dependentOnTransactionId, waitForServerResponse }
    const uploads = files.filter(isUpload).map(file => ({ uuid: createUUID(), file, elementUUID }))
    const links = files.filter(isFileLink)
    async function addLinks(): Promise<{ entry: ListEntry; uuids: string[] }> {
      const params = { listAllId: listId, elementAllId: elementUUID }
      const stored = await HttpService.ask('POST lists/:listAllId/elements/:elementAllId/fileLinks', { files: links }, params)
      return { entry: await TavrikStore.dispatch(entry.addFiles({ files: stored, elementUuid: elementUUID }), options), uuids: stored.map(({ uuid }) => uuid) }
    }
    async function upload(payload: (typeof uploads)[number]) {
      return { entry: await TavrikStore.dispatch(entry.uploadFile(payload), { ...options, manualErrorHandling, priority: -1 }), uuids: [payload.uuid] }
    }
    const steps = await Promise.all([...uploads.map(upload), ...(links.length ? [addLinks()] : [])])
    if (!given.returnUploadedFiles) return steps.at(-1)?.entry ?? entry.load()
    // Each from the answer of its own step: others may add files meanwhile, and the steps end in any order.
    return steps.flatMap(({ entry, uuids }) => (entry[`${elementUUID}_filesData`] as StoredFile[]).filter(({ uuid }) => uuids.includes(uuid)))
  }

  return {
    uploadUserFile: ({ file, showToast = true, ...options }) =>
      withToast(showToast, () => TavrikStore.dispatch(TavrikStore.currentUser().uploadFile({ file }), options)),
    uploadFilesForEntry: ((given: ForEntry) => withToast(given.showToast, () => storeInEntry(given))) as FileUploadService['uploadFilesForEntry'],
    uploadFilesForWorkspace({ files, workspaceId, showToast, ...options }) {
      if (files.some(isFileLink)) {
        ToastService.create({ type: 'warning', title: text('UI.FILES.LINKS_LEFT_OUT'), message: text('UI.FILES.ONLY_UPLOADS'), showOkayButton: true })
      }
      const upload = (file: File) => TavrikStore.dispatch(TavrikStore.workspace({ id: workspaceId }).uploadFile({ file }), options)
      return withToast(showToast, () => Promise.all(files.filter(isUpload).map(upload)))
    },
  }
}
