/**
 * Comments: written, forwarded, changed, reacted to, made into entries. Those of lists and of workspaces differ in
 * their addresses only.
 */
import type { Activity, ActivityIdentifiers, Enrichment } from '#contract/activities'
import type { ActionName } from '#contract/define'
import type { StoredFile } from '#contract/files'
import {
  addReaction,
  archiveComment,
  type CommentChange,
  findReaction,
  planConversion,
  removeReaction,
} from '#shared/activities/comments'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import { createEntry } from '#shared/entries/create'
import {
  type CommentTarget,
  countComment,
  isChatHeld,
  placeholderUuid,
  showNewComment,
} from '../activities/new-comment'
import { createOrGetComment, sendComment } from '../activities/send-comment'
import { findActivity, onActivitiesArrived, putActivity, subjectIn } from '../activities/take'
import {
  type ActionHandler,
  type AnyAction,
  type AppliedAction,
  type Ask,
  type Data,
  type DataStep,
  defineHandlers,
  type SaveCall,
} from '../interfaces'
import { isOutdated } from '../storage/merge'
import { entryStep } from './entry-data'
import { areFieldsHeld } from './entry-rules'
import { emitArchivedEvent } from './lost-values'

/** A handler for the list's action serves its twins: it takes the identifiers of any chat. */
type ForAnyChat<Call> = Omit<Call, 'identifiers'> & { identifiers: CommentTarget }
type CommentAction<Name extends ActionName> = ForAnyChat<AppliedAction<Name>>
type CommentSave<Name extends ActionName> = ForAnyChat<SaveCall<Name>>
type OnComment = { identifiers: ActivityIdentifiers }

/**
 * `what` becomes the middle of a translation key: 'COPY_COMMENT' gives
 * STORE.ERROR_MESSAGES.COPY_COMMENT_FAILED. The variant with text also hands over the message that
 * was written.
 */
const failing = (what: string) => () => ({ translateId: `STORE.ERROR_MESSAGES.${what}_FAILED` })
const failingWithText =
  (what: string) =>
  (_: Data, { payload: { message } }: { payload: { message: string } }) => ({
    ...failing(what)(),
    translateValues: { message },
  })

/** The entry's count comes with the next synchronisation, and must not fall back until then. */
function takeNew(step: DataStep, comment: Activity): void {
  // A comment that is already held is left as it is. Without this return, one that arrives twice
  // would be counted twice.
  if (findActivity(step, comment as ActivityIdentifiers)) return
  putActivity(step, comment)
  countComment(step, comment, 1)
}
function takeChanged(step: DataStep, comment: Activity): void {
  // Has to be read before the new state is put, or the step from open to archived could no longer
  // be seen below.
  const held = findActivity(step, comment as ActivityIdentifiers)
  if (isOutdated(comment, held)) return
  putActivity(step, comment)
  // The count falls on the transition alone. The first answer with `deprecated_at` takes one off;
  // a second finds the held comment archived already and takes off nothing. A comment that was not
  // held changes no count either.
  if (held && !held.deprecated_at && comment.deprecated_at) countComment(step, comment, -1)
}

const create = {
  isOptimisticUpdatePossible: isChatHeld,
  optimistic: (step: DataStep, { identifiers, payload, timestamp }: CommentAction<'CREATE_LIST_COMMENT'>) =>
    showNewComment(step, identifiers, { ...payload, enrichments: payload.enrichments as Enrichment[] }, timestamp),
  save: sendComment,
  merge: takeNew,
  getErrorMessage: failingWithText('CREATE_LIST_COMMENT'),
}

type Copy = 'COPY_LIST_COMMENT_FROM_ACTIVITY'
const sourceOf = ({ payload }: Pick<AppliedAction<Copy>, 'payload'>) =>
  payload.sourceActivityIdentifiers as ActivityIdentifiers

function sendCopy(ask: Ask, target: CommentTarget, activityAllId: string): Promise<Activity> {
  // The copy is requested under the uuid of the target, not under that of its source.
  const body = { uuid: target.uuid }
  // It is the presence of the key that tells a list's chat from a workspace's, and it narrows the
  // type for the lines below.
  if (!('listId' in target))
    return ask('POST activities/:activityAllId/copy/workspaces/:workspaceAllId', body, {
      activityAllId,
      workspaceAllId: target.workspaceId,
    })
  const { listId: listAllId, listEntryUuid: entryAllId } = target
  // Without an entry's uuid the copy goes to the chat of the list itself.
  return entryAllId
    ? ask('POST activities/:activityAllId/copy/lists/:listAllId/entries/:entryAllId', body, {
        activityAllId,
        listAllId,
        entryAllId,
      })
    : ask('POST activities/:activityAllId/copy/lists/:listAllId', body, { activityAllId, listAllId })
}

const copy = {
  // The source must be at hand as well as the chat, because the shown copy takes its text and
  // enrichments from there.
  isOptimisticUpdatePossible: (data: Data, action: CommentAction<Copy>) =>
    isChatHeld(data, action) && Boolean(findActivity(data, sourceOf(action))),
  optimistic(step: DataStep, action: CommentAction<Copy>) {
    const { identifiers, timestamp } = action
    const source = findActivity(step, sourceOf(action))
    // Copied enrichments must not share their uuids with those of the source. Each gets a
    // placeholder made from the copy's uuid and its place: three enrichments use the places 0, 1
    // and 2.
    const enrichments = source?.enrichments?.map((enrichment, place) => ({
      ...enrichment,
      uuid: placeholderUuid(identifiers.uuid, place),
    }))
    if (source) showNewComment(step, identifiers, { message: source.message ?? '', enrichments }, timestamp)
  },
  // The request is passed as a function, so nothing is sent before `createOrGetComment` calls it.
  save: (call: CommentSave<Copy>) =>
    createOrGetComment(call.ask, call.identifiers, () => sendCopy(call.ask, call.identifiers, sourceOf(call).uuid)),
  merge: takeNew,
  getErrorMessage: failing('COPY_COMMENT'),
}

/** What all changes of one comment share. */
const changing = <Action extends OnComment & { timestamp: string }>(
  findChange: (comment: Activity, action: Action, userId: number) => CommentChange | undefined,
) => ({
  isOptimisticUpdatePossible: (data: Data, { identifiers }: OnComment) => Boolean(findActivity(data, identifiers)),
  optimistic(step: DataStep, action: Action) {
    const comment = findActivity(step, action.identifiers)
    const user = step.get('CURRENT_USER', {})
    // Stays empty if the comment or the user is missing, or if `findChange` declines by returning
    // undefined. Then neither the comment nor the count is touched.
    const change = comment && user && findChange(comment, action, user.id)
    if (!change) return
    putActivity(step, { ...comment, ...change, updated_at: action.timestamp })
    // Looks at the change and not at the merged comment: a change without this date leaves the
    // count alone, even on a comment that was archived before.
    if (change.deprecated_at) countComment(step, { ...comment, id: undefined }, -1)
  },
  merge: takeChanged,
})

/** The action of this kind for the comment's place. */
const twin = (name: `${string}LIST${string}` & ActionName, identifiers: ActivityIdentifiers, payload: object) =>
  ({ action: 'listId' in identifiers ? name : name.replace('LIST', 'WORKSPACE'), identifiers, payload }) as AnyAction

/**
 * An archived comment keeps its text: returning undefined makes `changing` skip the edit.
 */
const update = {
  ...changing((comment, { payload: { message } }: CommentAction<'UPDATE_LIST_COMMENT'>) =>
    comment.deprecated_at ? undefined : { message },
  ),
  // Dispatch asks for the undo before it shows the change, so the message found here is still the
  // former one.
  getUndoAction(data: Data, { identifiers }: OnComment) {
    const comment = findActivity(data, identifiers)
    // For a workspace's comment, `twin` turns this name into UPDATE_WORKSPACE_COMMENT. A comment
    // that is not held gives null, and so no undo.
    return comment ? twin('UPDATE_LIST_COMMENT', identifiers, { message: comment.message ?? '' }) : null
  },
  getErrorMessage: failingWithText('UPDATE_COMMENT'),
}
/**
 * There is no `getUndoAction` here, so dispatch notes an archived comment without any undo.
 */
const deprecate = {
  ...changing((comment, { timestamp }: CommentAction<'DEPRECATE_LIST_COMMENT'>) => archiveComment(comment, timestamp)),
  getErrorMessage: failing('DEPRECATE_COMMENT'),
}

type React = CommentAction<'ADD_LIST_COMMENT_REACTION'>
/**
 * Looks for the current user's own reaction with this emoji. The same emoji from somebody else
 * does not count, which both undos below rely on.
 */
function findOwnReaction(data: Data, { identifiers, payload: { emoji } }: React) {
  const comment = findActivity(data, identifiers)
  const user = data.get('CURRENT_USER', {})
  return comment && user && findReaction(comment, { userId: user.id, emoji })
}
const react = {
  ...changing((comment, { payload }: React, userId) => addReaction(comment, { ...payload, userId })),
  // If the user had reacted with this emoji before, adding it again has nothing to undo, and a
  // removal would take away the earlier reaction.
  getUndoAction: (data: Data, action: React) =>
    findOwnReaction(data, action) ? null : twin('DEPRECATE_LIST_COMMENT_REACTION', action.identifiers, action.payload),
  getErrorMessage: failing('COMMENT_REACTION'),
}
const unreact = {
  ...changing((comment, { payload }: React, userId) => removeReaction(comment, { ...payload, userId })),
  // Must run while the reaction is still there, since the undo puts it back under its former uuid.
  // Where none is found, there is nothing to restore.
  getUndoAction(data: Data, action: React) {
    const reaction = findOwnReaction(data, action)
    return reaction
      ? twin('ADD_LIST_COMMENT_REACTION', action.identifiers, { uuid: reaction.uuid, emoji: reaction.emoji })
      : null
  },
  getErrorMessage: failing('COMMENT_REACTION'),
}

/**
 * This action names two things: its `identifiers` are those of the entry to be made, and the
 * comment stands in the payload.
 */
const convertedOf = ({ payload }: AppliedAction<'CONVERT_COMMENT_TO_ENTRY'>) =>
  payload.activityIdentifiers as ActivityIdentifiers

function showConversion(step: DataStep, action: AppliedAction<'CONVERT_COMMENT_TO_ENTRY'>): void {
  const { identifiers, timestamp } = action
  const comment = findActivity(step, convertedOf(action))
  // An entry that is already held is not created a second time, and its comment is not emptied
  // again.
  if (!comment || step.get('LIST_ENTRY', identifiers)) return
  const entries = entryStep(step, { timestamp })
  const people = [...(step.get('USERS', {}) ?? []), step.get('CURRENT_USER', {})]
  // Splits the comment into `values` for the entry and enrichments that stay behind. Fields are
  // handed over by `sortOrder`, a missing one counting as 0: 3, none, 1 become none, 1, 3.
  const { values, staying } = planConversion({
    comment,
    elements: Object.values(entries.elements(identifiers.listId) ?? {}).sort(
      (one, other) => (one.sortOrder ?? 0) - (other.sortOrder ?? 0),
    ),
    // Upper and lower case make no difference. The current user comes last in `people` and may be
    // missing, hence the `?.`; an unknown name gives undefined.
    findUserId: name => people.find(user => user?.username.toLowerCase() === name.toLowerCase())?.id,
  })
  // Replaces the file lookup of `entries` for this creation: files are found among the comment's
  // own enrichments.
  const file = (id: number) => comment.enrichments?.find(({ fileId }) => fileId === id)?.file as StoredFile | undefined
  createEntry({ ...entries, file }, { ...identifiers, values })
  const link = {
    uuid: placeholderUuid(identifiers.uuid, 0),
    type: enrichmentTypes.LIST_ENTRY,
    listId: identifiers.listId,
    listEntryUUID: identifiers.uuid,
  }
  // The comment itself remains, with its text emptied and a link to the new entry after whatever
  // stays.
  putActivity(step, {
    ...comment,
    message: '',
    enrichments: [...staying, { ...link, created_at: timestamp }],
    updated_at: timestamp,
  })
}

/**
 * Renames identifiers to the parameters of the routes: { listId: 7, uuid: 'a' } becomes {
 * listAllId: 7, activityAllId: 'a' }.
 */
const inList = ({ listId, uuid }: { listId: number; uuid: string }) => ({ listAllId: listId, activityAllId: uuid })
const inWorkspace = ({ workspaceId, uuid }: { workspaceId: number; uuid: string }) => ({
  workspaceAllId: workspaceId,
  activityAllId: uuid,
})

export default defineHandlers(collaborators => {
  const convert: ActionHandler<'CONVERT_COMMENT_TO_ENTRY'> = {
    isOptimisticUpdatePossible: (data, action) =>
      areFieldsHeld(data, action.identifiers) && Boolean(findActivity(data, convertedOf(action))),
    optimistic: showConversion,
    // Sends just the uuid for the new entry, not the values worked out by `showConversion`. The
    // entry that is returned is therefore the server's.
    async save(call) {
      const { listId, uuid } = call.identifiers
      const address = { activityAllId: convertedOf(call).uuid, listAllId: listId }
      const { entry, activity } = await call.ask(
        'POST activities/:activityAllId/convert/lists/:listAllId/entries',
        { entryPrototype: { uuid } },
        address,
      )
      // The answer also holds the changed comment. As only the entry is returned, the comment has
      // to be taken in here.
      await onActivitiesArrived(collaborators, subjectIn(activity), [activity])
      return entry
    },
    getErrorMessage: failing('CONVERT_COMMENT'),
  }
  return {
    CREATE_LIST_COMMENT: create,
    CREATE_LIST_ENTRY_COMMENT: {
      ...create,
      async save(call) {
        const comment = await sendComment(call)
        // What was written, as plain texts: the message 'Done' with one file a.pdf gives ['Done',
        // 'a.pdf']. Missing parts become empty strings.
        const written = [comment.message ?? '', ...(comment.enrichments ?? []).map(({ file }) => file?.fileName ?? '')]
        const { about, identifiers } = call
        const { listEntryDeprecated_at: deprecated_at } = comment
        // The rest is for a comment whose entry turns out to be archived. It needs `about` to say
        // which entry that was.
        if (!about || !deprecated_at) return comment
        // One that was moved lives on elsewhere, and nobody reads the comment there.
        const address = { listAllId: identifiers.listId, entryAllId: about.uuid }
        // The comment is saved by now, so a failing lookup must not fail the action. The event
        // then makes do with the date from the comment and the list's id.
        const entry = await call.ask('GET lists/:listAllId/entries/:entryAllId', address).catch(() => undefined)
        emitArchivedEvent(collaborators, about, entry ?? { deprecated_at, listId: identifiers.listId }, written)
        return comment
      },
    },
    CREATE_WORKSPACE_COMMENT: create,
    COPY_LIST_COMMENT_FROM_ACTIVITY: copy,
    COPY_LIST_ENTRY_COMMENT_FROM_ACTIVITY: copy,
    COPY_WORKSPACE_COMMENT_FROM_ACTIVITY: copy,
    CONVERT_COMMENT_TO_ENTRY: convert,
    UPDATE_LIST_COMMENT: {
      ...update,
      save: ({ ask, identifiers, payload }) =>
        ask('PUT lists/:listAllId/activities/:activityAllId', payload, inList(identifiers)),
    },
    UPDATE_WORKSPACE_COMMENT: {
      ...update,
      save: ({ ask, identifiers, payload }) =>
        ask('PUT workspaces/:workspaceAllId/activities/:activityAllId', payload, inWorkspace(identifiers)),
    },
    DEPRECATE_LIST_COMMENT: {
      ...deprecate,
      save: ({ ask, identifiers }) => ask('DELETE lists/:listAllId/activities/:activityAllId', inList(identifiers)),
    },
    DEPRECATE_WORKSPACE_COMMENT: {
      ...deprecate,
      save: ({ ask, identifiers }) =>
        ask('DELETE workspaces/:workspaceAllId/activities/:activityAllId', inWorkspace(identifiers)),
    },
    ADD_LIST_COMMENT_REACTION: {
      ...react,
      save: ({ ask, identifiers, payload }) =>
        ask('POST lists/:listAllId/activities/:activityAllId/reactions', payload, inList(identifiers)),
    },
    ADD_WORKSPACE_COMMENT_REACTION: {
      ...react,
      save: ({ ask, identifiers, payload }) =>
        ask('POST workspaces/:workspaceAllId/activities/:activityAllId/reactions', payload, inWorkspace(identifiers)),
    },
    DEPRECATE_LIST_COMMENT_REACTION: {
      ...unreact,
      // The emoji has no place in the path and travels beside the address. Whose reaction it is
      // does not get sent.
      save: ({ ask, identifiers, payload: { emoji } }) =>
        ask('DELETE lists/:listAllId/activities/:activityAllId/reactions', { ...inList(identifiers), emoji }),
    },
    DEPRECATE_WORKSPACE_COMMENT_REACTION: {
      ...unreact,
      save: ({ ask, identifiers, payload: { emoji } }) =>
        ask('DELETE workspaces/:workspaceAllId/activities/:activityAllId/reactions', {
          ...inWorkspace(identifiers),
          emoji,
        }),
    },
  }
})
