/** Whom a message in a chat was for, and who of them has read it: as their notifications say. */
import type { Activity, MessageReceiver } from '#contract/activities'
import { isComment } from '#shared/activities/feed'
import { activityTypes } from '#shared/constants/data-model/activities'
import type { Database } from '../runtime'

const { WORKSPACE, LIST } = activityTypes.CREATED_IN

export const isChatMessage = (activity: Pick<Activity, 'type' | 'created_in'>): boolean =>
  isComment(activity) && (activity.created_in === WORKSPACE || activity.created_in === LIST)

export function findReceivers(database: Database, activity: Activity): MessageReceiver[] {
  const found = database
    .prepare(
      `SELECT receiverId AS userId, CASE WHEN isRead THEN updated_at END AS read_at FROM notifications
       WHERE activityId = ? AND notificationType != 'reaction' ORDER BY receiverId`,
    )
    .all(activity.id) as unknown as MessageReceiver[]
  return found.map(({ userId, read_at }) => ({ userId, read_at }))
}
