/** What was recorded goes along with its list or entry. */
import type { ActionObject } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import { activityTypes } from '#shared/constants/data-model/activities'
import { createUUID } from '#shared/utils/random'
import type { Change } from '../action'
import { listTarget } from '../rights/rights'
import { type Commenting, copyEnrichments } from './enrichments'
import { findSource } from './entries'
import { type ActivityChange, aboutEntry, addActivity, findActivities, findNames, patchActivities } from './records'

/** They keep their authors, their times and what they answer. */
function copyComments(commenting: Commenting, sourceId: number, entry: ListEntry): ActivityChange[] {
  const where = `listEntryId = ? AND type = ${activityTypes.TYPE.COMMENT} AND deprecated_at IS NULL ORDER BY id`
  const comments = findActivities(commenting.database, where, sourceId)
  const uuids = new Map<unknown, string>(comments.map(({ uuid }) => [uuid, createUUID()]))
  return comments.map(
    ({
      uuid,
      type,
      userId,
      originProvider,
      originData,
      message,
      parentUUID,
      enrichments,
      reactions,
      origin_created_at,
      created_at,
    }) =>
      addActivity(commenting, {
        ...aboutEntry(entry),
        ...{ type, userId, originProvider, originData, message, reactions },
        uuid: uuids.get(uuid),
        parentUUID: uuids.get(parentUUID) ?? null,
        enrichments: copyEnrichments(commenting, listTarget(entry.listId), enrichments),
        origin_created_at: origin_created_at ?? created_at,
      }),
  )
}

export function followMove(commenting: Commenting, change: Change, cause: ActionObject | undefined): ActivityChange[] {
  if (
    change.resource === 'LIST' &&
    change.before &&
    change.after &&
    change.before.workspaceId !== change.after.workspaceId
  )
    patchActivities(commenting, 'listId', change.after.id, findNames(commenting.database, change.after) ?? {})
  if (change.resource !== 'LIST_ENTRY' || !change.after) return []
  const { before, after } = change
  if (before && Boolean(before.deprecated_at) !== Boolean(after.deprecated_at))
    patchActivities(commenting, 'listEntryId', after.id as number, {
      listEntryDeprecated_at: after.deprecated_at ?? null,
    })
  const source = after.comment_count ? findSource(change, cause) : undefined
  return source ? copyComments(commenting, source.id, after) : []
}
