/** Sends what people want to be told by mail. What was due while the server stood still goes out when it starts. */
import type { Notification } from '#contract/notifications'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { readAccount } from '../accounts/people'
import { isFinished } from '../entries/finished'
import { heldLists } from '../entries/held-lists'
import { installation } from '../mail/installation'
import { mailer } from '../mail/mailer.service'
import type { Database } from '../runtime'
import { defineService } from '../service'
import { defineWorker, type Job } from '../worker'
import { openInbox } from './inbox'
import { writeNotificationLetter } from './letter'
import { findWaiting, planMails, removeWaiting, wantsMail } from './mails'

/** In milliseconds. Much that comes at once is looked at together. */
const pauseBetweenLooks = 200
/** While mails do not get out. Much of it will have been read until the mail server is back. */
const pauseWhileHeldUp = 60_000

/** Whoever was assigned to what is done or archived by now has nothing left to do there. */
function isOver(database: Database, { notificationType, listId, listEntryUUID }: Notification): boolean {
  if (notificationType !== notificationTypes.PERSON_ADDED || !listId || !listEntryUUID) return false
  const entry = heldLists(database).rows.find(listId, listEntryUUID)
  return !entry || Boolean(entry.deprecated_at) || isFinished(database, entry)
}

/** Nothing of what was read, archived or switched off meanwhile, or is out of their sight by now. */
function findTold(database: Database, userId: number, ids: readonly number[]) {
  const user = readAccount(database, userId)
  if (!user || user.deprecated_at) return undefined
  const address = database
    .prepare('SELECT email FROM emails WHERE userId = ? AND isPrimary = 1 AND isVerified = 1')
    .get(userId) as { email: string } | undefined
  const inbox = openInbox({ database, caller: { user } })
  const unread = ids
    .flatMap(id => inbox.find(id) ?? [])
    .filter(each => !each.isRead && !each.deprecated_at && !each.reminderChecked_at && wantsMail(user, each))
    .filter(each => !isOver(database, each))
  return address && unread.length ? { to: address.email, user, unread } : undefined
}

const worker = defineWorker<Job & { userId?: number; ids: readonly number[] }>({
  about: 'A mail about notifications',
  next(runtime) {
    const now = Date.now()
    if (mailer(runtime).isHeldUp()) return [{ key: 'held up', at: now + pauseWhileHeldUp, ids: [] }]
    const { due, expired, next } = planMails(findWaiting(runtime.database), now)
    return [
      ...(expired.length ? [{ key: 'expired', ids: expired }] : []),
      ...due.map(each => ({ key: each.userId, ...each })),
      ...(next === undefined ? [] : [{ key: 'next', at: next, ids: [] }]),
    ]
  },
  async work({ userId, ids }, { runtime }) {
    const { database, settings } = runtime
    const told = userId === undefined ? undefined : findTold(database, userId, ids)
    const origin = installation(runtime).address ?? settings.origin ?? 'http://localhost'
    if (told) await mailer(runtime).send({ to: told.to, ...writeNotificationLetter(told.user, told.unread, origin) })
    return () => removeWaiting(database, ids)
  },
})
export const notificationMails = defineService(runtime => {
  const { wake } = worker(runtime)
  return {
    /** Something new waits. */
    set: () => wake(pauseBetweenLooks),
  }
})
export default notificationMails
