/** Which notifications go to phones, and those that wait for it. */
import type { Notification } from '#contract/notifications'
import type { User } from '#contract/users'
import { getNotificationTriggerTypeId } from '#shared/activities/notifications'
import { isNotifiedBy } from '#shared/settings/settings'
import { restsFor } from '../accounts/sessions'
import type { Database } from '../runtime'

/** In milliseconds. What could not be sent for so long is no news any more. */
const maxRetryMs = 60 * 60_000

export interface WaitingPush {
  notificationId: number
  deviceToken: string
  userId: number
}

export const wantsPush = ({ settings }: Pick<User, 'settings'>, notification: Notification): boolean =>
  !notification.isMuted && isNotifiedBy(settings, getNotificationTriggerTypeId(notification), 'pushNotification')

/** One for each phone on which the receiver is signed in. */
export const queuePushes = (database: Database, { id, receiverId }: Notification, now: string): void =>
  void database
    .prepare(
      `INSERT INTO waitingPushes (notificationId, deviceToken, created_at)
      SELECT ?, deviceToken, ? FROM phones JOIN sessions ON sessions.id = sessionId WHERE userId = ? AND used_at > ?`,
    )
    .run(id, now, receiverId, Date.now() - restsFor)

/** The oldest first, without those that came too late. */
export function findWaiting(database: Database, most: number, except: readonly unknown[]): WaitingPush[] {
  database
    .prepare('DELETE FROM waitingPushes WHERE created_at < ?')
    .run(new Date(Date.now() - maxRetryMs).toISOString())
  return database
    .prepare(
      `SELECT notificationId, deviceToken, userId FROM waitingPushes JOIN phones USING (deviceToken)
      JOIN sessions ON sessions.id = sessionId
      WHERE notificationId || ' ' || deviceToken NOT IN (SELECT value FROM json_each(?)) ORDER BY notificationId LIMIT ?`,
    )
    .all(JSON.stringify(except), most) as unknown as WaitingPush[]
}
export const removeWaiting = (database: Database, { notificationId, deviceToken }: WaitingPush): void =>
  void database
    .prepare('DELETE FROM waitingPushes WHERE notificationId = ? AND deviceToken = ?')
    .run(notificationId, deviceToken)

/** The app is gone from it. */
export const removePhone = (database: Database, deviceToken: string): void =>
  void database.prepare('DELETE FROM phones WHERE deviceToken = ?').run(deviceToken)
