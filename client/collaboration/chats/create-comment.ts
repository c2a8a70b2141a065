/** Sends a message into the chat of a workspace, a list or an entry. It waits in the queue while there is no connection. */
import { findService, type Injector, type Needs } from '#client/core'
import type { Activity, Enrichment } from '#contract/activities'
import type { ActionObject } from '#contract/define'
import { isFileEnrichment } from '#shared/activities/comments'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import { createUUID } from '#shared/utils/random'
import { commentAccessor } from './comment-accessor'

export interface NewComment {
  message: string
  enrichments?: readonly Enrichment[] | undefined
  parentUUID?: string | null | undefined
  listId?: number | null | undefined
  listEntryUuid?: string | null | undefined
  workspaceId?: number | null | undefined
}

/** Behind the user's other changes: a file may take long. */
const priorityOfFiles = -1

function toSend({ type, uuid, created_at, data, ...given }: Enrichment, now: string): Enrichment {
  const common = { type, uuid: uuid ?? createUUID(), created_at: created_at ?? now }
  if (type === enrichmentTypes.LIST_ENTRY)
    return { ...common, data, listId: given.listId, listEntryUUID: given.listEntryUUID }
  if (type !== enrichmentTypes.FILE) return { ...common, data }
  return given.fileId
    ? { ...common, data, fileId: given.fileId }
    : { ...common, data, fileBlob: given.fileBlob, fileUUID: given.fileUUID ?? createUUID() }
}

export const makeCreateComment =
  ({ TavrikStore, Injector: injector }: Needs<'TavrikStore'> & { Injector: Injector }) =>
  /** Nothing where there is nothing to say, or nowhere to say it. Settles when the message is kept on this device. */
  (comment: NewComment): Promise<Activity> | undefined => {
    const { message, enrichments = [], parentUUID = null, listId, listEntryUuid, workspaceId } = comment
    if ((!message && !enrichments.length) || !(listId || workspaceId)) return undefined
    const now = new Date().toISOString()
    const payload = { message, created_at: now, parentUUID, enrichments: enrichments.map(each => toSend(each, now)) }
    const uuid = createUUID()
    const sounds = findService(injector, 'SoundService')
    if (sounds?.isSoundEnabled()) sounds.playMessageSentSound()
    const options = {
      manualErrorHandling: true,
      addToUndoStack: false,
      ...(enrichments.some(isFileEnrichment) && { priority: priorityOfFiles }),
    }
    return TavrikStore.dispatch(createAction() as ActionObject<'CREATE_LIST_COMMENT'>, options)

    function createAction() {
      if (listId && listEntryUuid)
        return TavrikStore.entryActivity({ uuid, listId, listEntryUuid }).create(payload as never)
      return commentAccessor(TavrikStore, { uuid, listId, workspaceId }).create(payload as never)
    }
  }
