/*
 * Creates and changes a person's tags and assigns them to entries. Assigning and removing are
 * built by one function from a change to a list of tag ids, which serves both to show the action
 * at once and to tell whether there is anything to undo. Server answers pass through the same two
 * storage functions as the optimistic changes.
 */
import { isEqual, union, without } from 'es-toolkit'
import { type AnyAction, type AppliedAction, type Data, type DataStep, defineHandlers } from '../interfaces'
import { isOfSameEntry, takeAssignment, takeTags } from '../storage/take-tags'

const failed = (what: string) => () => ({ translateId: `STORE.ERROR_MESSAGES.${what}_FAILED` })

/**
 * `change` must return a new list and leave the given one as it is, since the undo compares the
 * two. `opposite` is the action that takes it back.
 */
const tagging = (
  change: (tagIds: readonly number[], tagId: number) => number[],
  opposite: 'ASSIGN_USER_TAG' | 'REMOVE_USER_TAG',
) => ({
  optimistic(step: DataStep, { payload: { tagId, ...entry } }: AppliedAction<'ASSIGN_USER_TAG'>) {
    const held = step.get('USER_TAG_ASSIGNMENTS', {})?.find(isOfSameEntry(entry))
    // What is held goes over the entry and user given, so an existing assignment keeps its own
    // fields and just its `tagIds` are replaced.
    takeAssignment(step, {
      ...entry,
      userId: step.get('CURRENT_USER', {})?.id,
      ...held,
      tagIds: change(held?.tagIds ?? [], tagId),
    })
  },
  optimisticServerResponse: (data: Data, { payload }: AppliedAction<'ASSIGN_USER_TAG'>) =>
    data.get('USER_TAG_ASSIGNMENTS', {})?.find(isOfSameEntry(payload)) ?? null,
  // Needs the data from before the action. With [3, 5] held, assigning 7 is undone by removing 7,
  // but assigning 5 changes nothing and gives null; otherwise the undo would take away a tag that
  // was there before.
  getUndoAction(data: Data, { identifiers, payload }: AppliedAction<'ASSIGN_USER_TAG'>): AnyAction | null {
    const tagIds = data.get('USER_TAG_ASSIGNMENTS', {})?.find(isOfSameEntry(payload))?.tagIds ?? []
    return isEqual(change(tagIds, payload.tagId), tagIds) ? null : { action: opposite, identifiers, payload }
  },
  merge: takeAssignment,
  getErrorMessage: failed('ASSIGN_USER_TAG'),
})

export default defineHandlers(() => ({
  // It waits for the server: a tag is assigned by its id.
  CREATE_USER_TAG: {
    save: ({ ask, payload }) => ask('POST users/me/tags', payload),
    merge: (step, tag) => takeTags(step, [tag]),
    getErrorMessage: failed('UPDATE_USER_TAGS'),
  },
  UPDATE_USER_TAGS: {
    // One tag without an id makes the whole change wait for the server. An empty payload passes.
    isOptimisticUpdatePossible: (_, { payload }) => payload.every(({ id }) => id !== undefined),
    // Making a tag primary also brings it back if it was deprecated.
    optimistic: (step, { payload }) =>
      takeTags(
        step,
        payload.map(tag => (tag.isPrimary ? { ...tag, deprecated_at: null } : tag)),
      ),
    save: ({ ask, payload }) => ask('PUT users/me/tags', payload),
    merge: (step, tags) => takeTags(step, tags, []),
    getErrorMessage: failed('UPDATE_USER_TAGS'),
  },
  ASSIGN_USER_TAG: {
    ...tagging((tagIds, tagId) => union(tagIds, [tagId]), 'REMOVE_USER_TAG'),
    save: ({ ask, payload }) => ask('POST users/me/tag-assignments', payload),
  },
  REMOVE_USER_TAG: {
    ...tagging(without, 'ASSIGN_USER_TAG'),
    save: ({ ask, payload }) => ask('DELETE users/me/tag-assignments', payload),
  },
}))
