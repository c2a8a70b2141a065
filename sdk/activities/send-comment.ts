/**
 * Sends a new comment, and before it its files: each is noted once it is there, so that another attempt goes on with
 * the next.
 */
import { omit } from 'es-toolkit'
import type { Activity, Enrichment } from '#contract/activities'
import type { StoredFile } from '#contract/files'
import { isFileEnrichment } from '#shared/activities/comments'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import type { Ask, SaveCall } from '../interfaces'
import type { CommentTarget } from './new-comment'

/**
 * `identifiers` is narrowed to CommentTarget, so that the same functions serve a list, an entry in
 * a list and a workspace. `'listId' in target` tells them apart.
 */
type Call = Omit<SaveCall<'CREATE_LIST_COMMENT'>, 'identifiers'> & { identifiers: CommentTarget }

/**
 * `fileUUID` goes along as the file's own uuid; it is not the uuid of the enrichment.
 */
function upload(ask: Ask, target: CommentTarget, { fileBlob: file, fileUUID: uuid }: Enrichment): Promise<StoredFile> {
  if (!file)
    throw new TavrikError('BAD_REQUEST', 'Invalid file enrichment, either a fileId or fileBlob must be passed.')
  const form = { uuid, purpose: 'attachment', file }
  return 'listId' in target
    ? ask('POST lists/:listAllId/files', form, { listAllId: target.listId })
    : ask('POST workspaces/:workspaceAllId/files', form, { workspaceAllId: target.workspaceId })
}

/**
 * Files go up one after the other, and the payload is saved after each. If the third of three
 * fails, the first two already carry a `fileId` in the saved payload, and the next attempt skips
 * them.
 */
async function uploadFiles({ ask, identifiers, payload, updatePayload }: Call): Promise<Enrichment[]> {
  let enrichments = (payload.enrichments ?? []) as Enrichment[]
  // `with` makes a new array each time and moves nothing, so `place` stays right while the loop
  // runs over the entries of the first array.
  for (const [place, enrichment] of [...enrichments.entries()]) {
    if (!isFileEnrichment(enrichment) || enrichment.fileId) continue
    const file = await upload(ask, identifiers, enrichment)
    const { uuid, type, created_at } = enrichment
    // Built anew from the named fields, so the blob is not kept once the server has the file.
    // `file` stays for showing it and is taken off again by `asSent`.
    enrichments = enrichments.with(place, { uuid, type, created_at, fileId: file.id, file })
    await updatePayload({ ...payload, enrichments })
  }
  return enrichments
}

/**
 * Of a link only its url is sent; from the others go the blob and the file record, which leaves
 * the `fileId`.
 */
const asSent = (enrichment: Enrichment): Enrichment =>
  enrichment.type === enrichmentTypes.LINK
    ? { ...enrichment, data: { url: enrichment.data?.url } }
    : omit(enrichment, ['file', 'fileBlob'])

function post(ask: Ask, target: CommentTarget, body: Call['payload']): Promise<Activity> {
  if (!('listId' in target))
    return ask('POST users/me/workspaces/:workspaceAllId/activities', body, { workspaceAllId: target.workspaceId })
  const { listId: listAllId, listEntryUuid: entryAllId } = target
  return entryAllId
    ? ask('POST users/me/lists/:listAllId/entries/:entryAllId/activities', body, { listAllId, entryAllId })
    : ask('POST users/me/lists/:listAllId/activities', body, { listAllId })
}

/** A comment that the server has already was made by this very action. */
export async function createOrGetComment(
  ask: Ask,
  target: CommentTarget,
  create: () => Promise<Activity>,
): Promise<Activity> {
  try {
    return await create()
  } catch (error) {
    // Happens when an earlier attempt arrived but its answer was lost: the uuid is the same in
    // each attempt, so the comment is fetched by it. Other errors go on to the caller.
    if (TavrikError.from(error).key !== 'RESOURCE_ALREADY_EXISTS') throw error
    const activityAllId = target.uuid
    return 'listId' in target
      ? ask('GET lists/:listAllId/activities/:activityAllId', { listAllId: target.listId, activityAllId })
      : ask('GET workspaces/:workspaceAllId/activities/:activityAllId', {
          workspaceAllId: target.workspaceId,
          activityAllId,
        })
  }
}

/**
 * An entry that was made offline is created for everybody once it is sent. What was said about it before that would stand
 * above the word that somebody created it.
 */
function findTime({ data, identifiers, payload: { created_at } }: Call): Call['payload']['created_at'] {
  if (!('listId' in identifiers) || !identifiers.listEntryUuid) return created_at
  const { listId, listEntryUuid: uuid } = identifiers
  const entry = data.get('LIST_ENTRY', { listId, uuid })
  // A comment of 10:00 on an entry of 10:01 gets 10:01; one of 10:02 keeps its time. Without a
  // held entry, or without either time, `created_at` stays as it is.
  const isEarlier = created_at && entry?.created_at && new Date(created_at) < new Date(entry.created_at)
  return isEarlier ? entry.created_at : created_at
}

export async function sendComment(call: Call): Promise<Activity> {
  const { ask, identifiers, payload } = call
  const enrichments = (await uploadFiles(call)).map(asSent)
  // These fields stand behind the spread payload because they must win over it: its enrichments
  // may still hold blobs, and its time may lie before the entry's.
  return createOrGetComment(ask, identifiers, () =>
    post(ask, identifiers, { ...payload, created_at: findTime(call), uuid: identifiers.uuid, enrichments }),
  )
}
