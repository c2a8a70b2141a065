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

/** What is wrong with it. Without a connection nothing is: it goes up later. */
function describeUploadError({ error }: QueuedUpload): string | undefined {
  if (!error) return undefined
  const known = TavrikError.from(error)
  return known.key === 'NOT_AVAILABLE_OFFLINE'
    ? text('CONTROLS.FILES.WILL_BE_UPLOADED_WHEN_ONLINE')
    : describeError(known)
}

export const canRetry = ({ error }: QueuedUpload): boolean =>
  error !== null && error !== undefined && TavrikError.from(error).key !== 'NOT_AVAILABLE_OFFLINE'

/** "1.2 MB · image/png · 12 Mar 2031 · Uploading" */
export const describeUpload = (
  upload: QueuedUpload,
  { getFileBlobInfoString }: Services['TavrikFileService'],
): string =>
  describeUploadError(upload) ??
  [
    upload.payload.file instanceof Blob && getFileBlobInfoString(upload.payload.file),
    text('FILES.UPLOAD.UPLOADING_FILE'),
  ]
    .filter(Boolean)
    .join(' · ')
