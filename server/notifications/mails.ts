/**
 * Which notifications go out by mail, and when. Reminders go at once. All others wait: whoever has read them by then
 * needs no mail, and what comes in quick succession goes in one.
 */
import { groupBy } from 'es-toolkit'
import type { Notification } from '#contract/notifications'
import type { User } from '#contract/users'
import { getNotificationTriggerTypeId } from '#shared/activities/notifications'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { isNotifiedBy } from '#shared/settings/settings'
import type { Database } from '../runtime'

/** In milliseconds. */
export const timeToRead = 2 * 60_000
/** Somebody who is written to without a pause hears of it after this time. */
const maxWaitMs = 10 * 60_000
/** What could not be sent for so long is no news any more. */
const maxRetryMs = 24 * 60 * 60_000

export interface WaitingMail {
  notificationId: number
  userId: number
  isUrgent: number
  created_at: string
}

export const wantsMail = ({ settings }: Pick<User, 'settings'>, notification: Notification): boolean =>
  !notification.isMuted && isNotifiedBy(settings, getNotificationTriggerTypeId(notification), 'email')

export function queueMail(database: Database, notification: Notification, now: string): void {
  database
    .prepare('INSERT INTO notificationMails (notificationId, userId, isUrgent, created_at) VALUES (?, ?, ?, ?)')
    .run(
      notification.id,
      notification.receiverId,
      Number(notification.notificationType === notificationTypes.REMINDER),
      now,
    )
}
export const findWaiting = (database: Database): WaitingMail[] =>
  database.prepare('SELECT * FROM notificationMails ORDER BY notificationId').all() as unknown as WaitingMail[]
export const removeWaiting = (database: Database, ids: readonly number[]): void =>
  void database
    .prepare('DELETE FROM notificationMails WHERE notificationId IN (SELECT value FROM json_each(?))')
    .run(JSON.stringify(ids))

export const removeWaitingOf = (database: Database, userIds: readonly number[]): void =>
  void database
    .prepare('DELETE FROM notificationMails WHERE userId IN (SELECT value FROM json_each(?))')
    .run(JSON.stringify(userIds))

const timeOf = ({ created_at }: WaitingMail) => Date.parse(created_at)
const isPatient = ({ isUrgent }: WaitingMail) => !isUrgent

/** When one person's next mail is due. */
function dueOf(waiting: readonly WaitingMail[]): number {
  if (!waiting.every(isPatient)) return 0
  const times = waiting.map(timeOf)
  return Math.min(Math.max(...times) + timeToRead, Math.min(...times) + maxWaitMs)
}

interface MailPlan {
  /** One mail each: the notifications by person. */
  due: { userId: number; ids: number[] }[]
  expired: number[]
  /** When to look again. */
  next: number | undefined
}

export function planMails(waiting: readonly WaitingMail[], now: number): MailPlan {
  const expired = waiting.filter(mail => timeOf(mail) < now - maxRetryMs)
  const present = waiting.filter(mail => timeOf(mail) >= now - maxRetryMs)
  const plan: MailPlan = { due: [], expired: expired.map(({ notificationId }) => notificationId), next: undefined }
  for (const ofOne of Object.values(groupBy(present, ({ userId }) => userId))) {
    // Everybody has had time to read what goes out, also where a reminder hurries the mail.
    const ready = dueOf(ofOne) <= now ? ofOne.filter(mail => mail.isUrgent || timeOf(mail) + timeToRead <= now) : []
    const rest = ofOne.filter(mail => !ready.includes(mail))
    if (ready.length)
      plan.due.push({ userId: ready[0]?.userId ?? 0, ids: ready.map(({ notificationId }) => notificationId) })
    if (rest.length) plan.next = Math.min(plan.next ?? Number.POSITIVE_INFINITY, Math.max(dueOf(rest), now + 1000))
  }
  return plan
}
