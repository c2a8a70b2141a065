/** The history of an entry stays with it. Its comments go on where the entry does. */
import type { ListEntry } from '#contract/entries'
import { activityTypes } from '#shared/constants/data-model/activities'
import { createUUID } from '#shared/utils/random'
import { type BelongingContext, defineBelongings, type Successor } from '../belongings/define-belongings'
import { copyHolds } from '../files/holds'
import { copyEnrichments } from './enrichments'
import {
  type ActivityChange,
  aboutEntry,
  addActivity,
  findActivities,
  findNames,
  patchActivities,
  type StoredActivity,
} from './records'

const writtenAt = ({ userId, origin_created_at, created_at }: StoredActivity) =>
  `${userId} ${origin_created_at ?? created_at}`

/** They keep their authors, their times and what they answer. Those that are there already were copied before. */
function copyComments(what: BelongingContext, { original, copy }: Successor): ActivityChange[] {
  if (!copy.comment_count) return []
  const ofEntry = `listEntryId = ? AND type = ${activityTypes.TYPE.COMMENT}`
  const where = `${ofEntry} AND deprecated_at IS NULL ORDER BY id`
  const comments = findActivities(what.database, where, original.id as number)
  const present = new Map(
    findActivities(what.database, ofEntry, copy.id as number).map(comment => [writtenAt(comment), comment.uuid]),
  )
  const uuids = new Map<unknown, string>(
    comments.map(comment => [comment.uuid, present.get(writtenAt(comment)) ?? createUUID()]),
  )
  const missing = comments.filter(comment => !present.has(writtenAt(comment)))
  return missing.map(comment => {
    const { type, userId, originProvider, originData, reactions } = comment
    const message = what.translation.apply(comment.message)
    const added = addActivity(what, {
      ...aboutEntry(copy),
      type,
      userId,
      originProvider,
      originData,
      message,
      reactions,
      uuid: uuids.get(comment.uuid),
      parentUUID: uuids.get(comment.parentUUID) ?? null,
      enrichments: copyEnrichments(what, comment.enrichments),
      origin_created_at: comment.origin_created_at ?? comment.created_at,
    })
    what.translation.add('activity', comment, added.after)
    copyHolds(what.database, { holder: 'activities', holderId: comment.id }, added.after.id, copy)
    return added
  })
}

/** Links in the history must lead somewhere. */
function noteArchiving(what: BelongingContext, entries: readonly ListEntry[]): [] {
  for (const { id, deprecated_at } of entries)
    patchActivities(what, 'listEntryId', id as number, { listEntryDeprecated_at: deprecated_at ?? null })
  return []
}

export default defineBelongings({
  tables: ['activities'],
  entry: {
    moved(what, successors) {
      noteArchiving(
        what,
        successors.map(({ original }) => ({ ...original, deprecated_at: what.now })),
      )
      return successors.flatMap(each => copyComments(what, each))
    },
    copied: (what, successors) =>
      successors.flatMap(each => (each.original.listId === each.copy.listId ? [] : copyComments(what, each))),
    repeated: 'stays',
    archived: noteArchiving,
    restored: noteArchiving,
    deleted: 'follows',
  },
  list: {
    copied: 'stays',
    moved: (what, list) => patchActivities(what, 'listId', list.id, findNames(what.database, list) ?? {}),
    changedOrganization: 'follows',
    deleted: 'follows',
  },
  folder: { copied: 'stays', deleted: 'follows' },
})
