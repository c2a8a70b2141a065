import type { TagAssignment } from '#contract/tags'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { type ActionCall, defineAction } from '../action'
import { getVisibleList } from '../entries/visible-list'
import { tagAssignments, userTags } from './tags'

type Name = 'ASSIGN_USER_TAG' | 'REMOVE_USER_TAG'

const findAssignment = ({ database, user, payload }: ActionCall<Name>): TagAssignment | undefined =>
  tagAssignments.findAll(
    database,
    'userId = ? AND listId = ? AND listEntryId = ?',
    user.id,
    payload.listId,
    payload.listEntryId,
  )[0]

/** To see an entry is enough for tagging it. */
function requireEntryAndTag(call: ActionCall<Name>): void {
  const { listId, listEntryId, tagId } = call.payload
  const { list, sees } = getVisibleList(call, listId)
  const row = call.database.prepare('SELECT uuid FROM entries WHERE id = ? AND listId = ?').get(listEntryId, listId) as
    | { uuid: string }
    | undefined
  const entry = row && list.get(row.uuid)
  if (!entry || !sees(entry) || userTags.find(call.database, tagId)?.userId !== call.user.id)
    throw new TavrikError('NOT_FOUND')
}

export const defineTagging = (name: Name, change: (tagIds: readonly number[], tagId: number) => number[]) =>
  defineAction(
    name,
    call => {
      const { database, user, now } = call
      const { listId, listEntryId, tagId } = call.payload
      const before = findAssignment(call)
      // What is on an entry can be taken off, whatever has become of both.
      if (!before?.tagIds.includes(tagId)) requireEntryAndTag(call)
      const values = { tagIds: change(before?.tagIds ?? [], tagId), updated_at: now }
      const after = before
        ? tagAssignments.change(database, before.id as number, values)
        : tagAssignments.add(database, {
            ...values,
            uuid: createUUID(),
            userId: user.id,
            listId,
            listEntryId,
            created_at: now,
          })
      return {
        result: after,
        changes: [{ resource: 'USER_TAG_ASSIGNMENTS', before: before ? [before] : [], after: [after] }],
      }
    },
    {
      onRepeat: call =>
        findAssignment(call) ?? { listId: call.payload.listId, listEntryId: call.payload.listEntryId, tagIds: [] },
    },
  )
