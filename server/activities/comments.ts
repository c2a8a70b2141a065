/** What people do with comments. Lists, entries and workspaces differ only in the rights that are asked for. */
import type { Activity, ActivityIdentifiers, Enrichment } from '#contract/activities'
import type { PayloadOf } from '#contract/define'
import { neededRights } from '#contract/rights'
import {
  addReaction,
  archiveComment,
  type CommentChange,
  mayModerateComments,
  removeReaction,
} from '#shared/activities/comments'
import { isComment } from '#shared/activities/feed'
import { activityTypes } from '#shared/constants/data-model/activities'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspacePrivateChat } from '#shared/lists/resource-types'
import type { Permission } from '#shared/people/roles'
import { createUUID } from '#shared/utils/random'
import type { ResourceChange } from '../action'
import { madeAt } from '../clock'
import { changeEntries } from '../entries/step'
import { getVisibleList } from '../entries/visible-list'
import { copyHolds } from '../files/holds'
import { getRecord } from '../lists/records'
import { findRight, type ReadContext, requireRight, type WriteContext } from '../rights/rights'
import { copyEnrichments, toStored } from './enrichments'
import { openActivityReadScope } from './read-scope'
import {
  aboutEntry,
  addActivity,
  changeActivity,
  changeOf,
  findActivity,
  placeOf,
  type StoredActivity,
} from './records'

const { TYPE, CREATED_IN } = activityTypes

type Target = ActivityIdentifiers & { listEntryUuid?: string }
type Call<Payload = unknown> = WriteContext & { identifiers: Target; payload: Payload }
type CommentResult = { result: Activity; changes: ResourceChange[] }

const rights = {
  List: {
    create: neededRights.CREATE_LIST_COMMENT,
    update: neededRights.UPDATE_LIST_COMMENT,
    deprecate: neededRights.DEPRECATE_LIST_COMMENT,
  },
  Workspace: {
    create: neededRights.CREATE_WORKSPACE_COMMENT,
    update: neededRights.UPDATE_WORKSPACE_COMMENT,
    deprecate: neededRights.DEPRECATE_WORKSPACE_COMMENT,
  },
} as const satisfies Record<string, Record<string, Permission>>
type CommentPlace = Pick<Activity, 'listId' | 'workspaceId'>

const rightsIn = ({ listId }: CommentPlace) => rights[listId ? 'List' : 'Workspace']

export const requireRightTo = (from: ReadContext, where: CommentPlace, what: keyof typeof rights.List) =>
  requireRight(from, placeOf(where), rightsIn(where)[what])
export const isAuthor = ({ caller }: ReadContext, { userId }: Activity): boolean =>
  userId !== null && userId === caller.user?.id
export function mayModerate(from: ReadContext, where: CommentPlace): boolean {
  const isInList = Boolean(where.listId)
  const isPrivateChat =
    !isInList &&
    where.workspaceId !== null &&
    where.workspaceId !== undefined &&
    isWorkspacePrivateChat(getRecord(from.database, 'workspaces', where.workspaceId))
  return mayModerateComments(findRight(from, placeOf(where))?.roleId, { isInList, isPrivateChat })
}

/** As it is stored, if the caller sees it and it lies where they say. */
export function findSeen(
  from: ReadContext,
  { uuid, listId, workspaceId }: CommentPlace & { uuid: string | number },
): StoredActivity | undefined {
  const activity = findActivity(from.database, uuid)
  const isThere =
    activity && (listId ? activity.listId === listId : !activity.listId && activity.workspaceId === workspaceId)
  return isThere && openActivityReadScope(from).sees(activity) ? activity : undefined
}
export function readSeen(from: ReadContext, named: CommentPlace & { uuid: string | number }): Activity | undefined {
  const activity = findSeen(from, named)
  return activity && openActivityReadScope(from).show(activity)
}

export function getComment(from: ReadContext, named: ActivityIdentifiers): StoredActivity {
  const comment = findSeen(from, named)
  if (!comment || !isComment(comment)) throw new TavrikError('NOT_FOUND', 'There is no such comment')
  return comment
}

/** Nobody has changed the entry by that, but its copies have to hear of it. */
function countComment(
  writing: WriteContext,
  { listId, listEntryUUID }: Activity,
  difference: number,
): ResourceChange[] {
  if (!listId || !listEntryUUID) return []
  return changeEntries(writing, step => {
    const entry = step.entries(listId).get(listEntryUUID)
    if (entry) step.put({ ...entry, comment_count: Math.max((entry.comment_count ?? 0) + difference, 0) })
  }).changes
}

function addComment(
  call: Call,
  write: () => Pick<Activity, 'message' | 'enrichments' | 'parentUUID' | 'created_at'>,
): CommentResult {
  const { uuid, listEntryUuid, ...where } = call.identifiers
  requireRightTo(call, where, 'create')
  const inList =
    'listId' in where &&
    (listEntryUuid
      ? aboutEntry(getVisibleList(call, where.listId).getEntry(listEntryUuid))
      : { created_in: CREATED_IN.LIST })
  if (findActivity(call.database, uuid)) throw new TavrikError('RESOURCE_ALREADY_EXISTS')
  const about = inList
    ? { listId: where.listId, ...inList }
    : { workspaceId: (where as CommentPlace).workspaceId, created_in: CREATED_IN.WORKSPACE }
  const change = addActivity(call, { ...about, uuid, type: TYPE.COMMENT, reactions: [], parentUUID: null, ...write() })
  const result = openActivityReadScope(call).show(findActivity(call.database, uuid) as Activity)
  return { result, changes: [change, ...countComment(call, result, 1)] }
}

export const createComment = (call: Call<PayloadOf<'CREATE_LIST_COMMENT'>>): CommentResult =>
  addComment(call, () => {
    const { message, parentUUID = null, enrichments = [], created_at } = call.payload
    if (!message.trim() && !enrichments.length)
      throw new TavrikError('API_VALIDATION_FAILED', 'A comment needs a text or something attached')
    const stored = (enrichments as Enrichment[]).map(each => toStored(call, each))
    return {
      message,
      parentUUID,
      enrichments: stored,
      created_at: madeAt(created_at instanceof Date ? created_at.toISOString() : created_at, call.now),
    }
  })

export function copyComment(call: Call<PayloadOf<'COPY_LIST_COMMENT_FROM_ACTIVITY'>>): CommentResult {
  const source = getComment(call, call.payload.sourceActivityIdentifiers as ActivityIdentifiers)
  const { message, enrichments, deprecated_at } = source
  if (deprecated_at) throw new TavrikError('NOT_FOUND', 'The comment was deleted')
  const copied = addComment(call, () => ({ message, enrichments: copyEnrichments(call, enrichments) }))
  copyHolds(call.database, { holder: 'activities', holderId: source.id }, copied.result.id as number, copied.result)
  return copied
}

function changeComment(
  call: Call,
  what: keyof typeof rights.List,
  findChange: (comment: Activity) => CommentChange | undefined,
): CommentResult {
  requireRightTo(call, call.identifiers, what)
  const comment = getComment(call, call.identifiers)
  const values = findChange(comment)
  // Also where nothing is left to do it stands among the changes: a repeat answers with it.
  const change = values ? changeActivity(call, comment, values) : changeOf(comment, comment)
  const isArchivedNow = change.after.deprecated_at && !comment.deprecated_at
  return {
    result: openActivityReadScope(call).show(change.after),
    changes: [change, ...(isArchivedNow ? countComment(call, comment, -1) : [])],
  }
}

export const updateComment = (call: Call<{ message: string }>): CommentResult =>
  changeComment(call, 'update', comment => {
    if (!isAuthor(call, comment)) throw new TavrikError('FORBIDDEN')
    if (comment.deprecated_at) throw new TavrikError('NOT_FOUND', 'The comment was deleted')
    return { message: call.payload.message }
  })

export const deprecateComment = (call: Call): CommentResult =>
  changeComment(call, 'deprecate', comment => {
    if (!isAuthor(call, comment) && !mayModerate(call, comment)) throw new TavrikError('FORBIDDEN')
    return archiveComment(comment, call.now)
  })

type Reacting = Call<PayloadOf<'ADD_LIST_COMMENT_REACTION'>> & { user: { id: number } }
const reactionOf = ({ user, payload: { uuid = createUUID(), emoji } }: Reacting) => ({ uuid, emoji, userId: user.id })

export const react = (call: Reacting): CommentResult =>
  changeComment(call, 'create', comment => addReaction(comment, reactionOf(call)))
export const takeReactionBack = (call: Reacting): CommentResult =>
  changeComment(call, 'create', comment => removeReaction(comment, reactionOf(call)))
