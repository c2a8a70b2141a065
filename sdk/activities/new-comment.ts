/** A comment as people see it until the server has answered. */
import type { Activity, ActivityIdentifiers, Enrichment } from '#contract/activities'
import { authorFieldsOf } from '#shared/activities/comments'
import { activityTypes, originProviders } from '#shared/constants/data-model/activities'
import type { Data, DataStep } from '../interfaces'
import { findActivity, putActivity } from './take'

const { CREATED_IN, TYPE } = activityTypes

/** The chat in which it is written, and the uuid that it gets. */
export type CommentTarget = ActivityIdentifiers & { listEntryUuid?: string }

/** The same whenever the view is worked out again; the server's answer replaces it. */
export const placeholderUuid = (ownerUuid: string, place: number): string => `optimistic-uuid-${ownerUuid}-${place}`

export const isChatHeld = (data: Data, { identifiers }: { identifiers: CommentTarget }): boolean =>
  Boolean(
    'listId' in identifiers
      ? data.get('LIST', { id: identifiers.listId })
      : data.get('WORKSPACE', { id: identifiers.workspaceId }),
  )

function authorIn(data: Data): Pick<Activity, 'userId'> & Partial<Activity> {
  const user = data.get('CURRENT_USER', {})
  if (user) return authorFieldsOf(user)
  const provider = data.get('ACCESS_TOKEN', {}) ? originProviders.passwordAccess.id : originProviders.public.id
  return { userId: null, originProvider: provider, originData: { accessUUID: null, accessName: provider } }
}

function placeOf(data: Data, target: CommentTarget): Pick<Activity, 'created_in'> & Partial<Activity> {
  if (!('listId' in target)) {
    const workspace = data.get('WORKSPACE', { id: target.workspaceId })
    return {
      created_in: CREATED_IN.WORKSPACE,
      workspaceId: target.workspaceId,
      workspaceShortId: workspace?.shortId,
      workspaceName: workspace?.name,
    }
  }
  const { listId, listEntryUuid } = target
  const list = data.get('LIST', { id: listId })
  const inList = { listId, workspaceId: list?.workspaceId, listShortId: list?.shortId, listName: list?.name }
  return listEntryUuid
    ? { ...inList, created_in: CREATED_IN.LIST_ENTRY, listEntryUUID: listEntryUuid }
    : { ...inList, created_in: CREATED_IN.LIST }
}

/**
 * Counts a comment that came, or one that went, in its entry. The entry keeps its time: one of this device would hide
 * what others changed in it.
 *
 * The entry may have come from the server since, with the comment counted. That is told by when the comment was made or
 * archived, not by when it last changed: a reaction makes it newer than the entry that counts it. In doubt nothing is
 * added, since the entry is on its way then, while one comment too many would stay.
 */
export function countComment(step: DataStep, comment: Activity, difference: 1 | -1): void {
  const { listId, listEntryUUID, id, created_at = '', deprecated_at } = comment
  if (!listId || !listEntryUUID) return
  const identifiers = { listId, uuid: listEntryUUID }
  const entry = step.get('LIST_ENTRY', identifiers)
  if (!entry) return
  const changedAt = difference > 0 ? created_at : (deprecated_at ?? '')
  const isCounted = id !== undefined && (entry.updated_at ?? '') >= changedAt
  const count = entry.comment_count ?? 0
  // Written also where it stays the same: so the answer speaks for the entry, and not what was shown until then.
  step.set('LIST_ENTRY', identifiers, {
    ...entry,
    comment_count: isCounted ? count : Math.max(count + difference, 0),
  })
}

interface Content {
  message: string
  parentUUID?: string | null
  enrichments?: readonly Enrichment[]
  created_at?: Date | string
}

export function showNewComment(
  step: DataStep,
  target: CommentTarget,
  { message, parentUUID, enrichments = [], created_at }: Content,
  timestamp: string,
): void {
  // Its answer may have been lost, and the comment have come with all others since.
  if (findActivity(step, target)) return
  const comment: Activity = {
    uuid: target.uuid,
    type: TYPE.COMMENT,
    isBulk: false,
    message,
    parentUUID: parentUUID ?? null,
    enrichments,
    reactions: [],
    created_at: new Date(created_at ?? timestamp).toISOString(),
    updated_at: timestamp,
    ...authorIn(step),
    ...placeOf(step, target),
  }
  putActivity(step, comment)
  countComment(step, comment, 1)
}
