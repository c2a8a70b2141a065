/** Uploads that still wait in the store's queue, and how they stand. */
import { type Observable, ObservableValue, type Scope, type Services, text } from '#client/core'
import { describeError } from '#client/shell'
import type { ListEntry } from '#contract/entries'
import type { QueuedAction } from '#contract/store'
import { TavrikError } from '#shared/errors/errors'

export interface QueuedUpload extends Omit<QueuedAction, 'payload'> {
  payload: { uuid: string; file: File; elementUUID: string }
}

/** Those for the given fields of an entry, in the order in which they are sent. */
export function followUploads(
  scope: Scope,
  entry$: Observable<ListEntry>,
  elementUuids$: Observable<readonly string[]>,
): Observable<readonly QueuedUpload[]> {
  const store = scope.service('TavrikStore')
  const queue$ = ObservableValue<readonly QueuedAction[]>(store.getQueue())
  scope.own(store.onQueueChange(queue => queue$.setValue(queue)))
  return scope.ComputedObservableValue([queue$, entry$, elementUuids$], (_, { uuid, listId }, elementUuids) => {
    const queued = store.getQueuedActionsFor({
      resource: 'LIST_ENTRY',
      identifiers: { uuid, listId },
      action: 'UPLOAD_FILE_FOR_LIST_ENTRY',
    })
    return (queued as object[] as QueuedUpload[]).filter(({ payload }) => elementUuids.includes(payload.elementUUID))
  })
}

/** Its requests got no answer. */
const isLost = ({ error }: QueuedUpload): boolean =>
  Boolean(error && TavrikError.from(error).key === 'NOT_AVAILABLE_OFFLINE')

/** What is wrong with it. Without a connection nothing is: it goes up later. */
function describeUploadError(upload: QueuedUpload, isOnline: boolean): string | undefined {
  const { error, payload } = upload
  if (!error) return undefined
  if (!isLost(upload)) return describeError(TavrikError.from(error))
  return isOnline
    ? text('STORE.ERROR_MESSAGES.UPLOAD_FILE_FAILED', { file: payload.file.name })
    : text('CONTROLS.FILES.WILL_BE_UPLOADED_WHEN_ONLINE')
}

export const canRetry = (upload: QueuedUpload, isOnline: boolean): boolean =>
  Boolean(upload.error) && (isOnline || !isLost(upload))

/** "1.2 MB · image/png · 12 Mar 2031 · Uploading" */
export const describeUpload = (
  upload: QueuedUpload,
  { getFileBlobInfoString }: Services['TavrikFileService'],
  isOnline: boolean,
): string =>
  describeUploadError(upload, isOnline) ??
  [
    upload.payload.file instanceof Blob && getFileBlobInfoString(upload.payload.file),
    text('FILES.UPLOAD.UPLOADING_FILE'),
  ]
    .filter(Boolean)
    .join(' · ')
