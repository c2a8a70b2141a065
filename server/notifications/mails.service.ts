/** Sends what people want to be told by mail. What was due while the server stood still goes out when it starts. */
import type { Notification } from '#contract/notifications'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { readAccount } from '../accounts/people'
import { isFinished } from '../entries/finished'
import { heldLists } from '../entries/held-lists'
import { log } from '../log'
import { installation } from '../mail/installation'
import { mailer } from '../mail/mailer.service'
import type { Database } from '../runtime'
import { defineService } from '../service'
import { openInbox } from './inbox'
import { writeNotificationLetter } from './letter'
import { findWaiting, planMails, removeWaiting, wantsMail } from './mails'

/** In milliseconds. Timers stand still while a machine sleeps. */
const maxSleepMs = 60_000
const pauseAfterFailure = 60_000
const pauseBetweenLooks = 200

/** Whoever was assigned to what is done or archived by now has nothing left to do there. */
function isOver(database: Database, { notificationType, listId, listEntryUUID }: Notification): boolean {
  if (notificationType !== notificationTypes.PERSON_ADDED || !listId || !listEntryUUID) return false
  const entry = heldLists(database).rows.find(listId, listEntryUUID)
  return !entry || Boolean(entry.deprecated_at) || isFinished(database, entry)
}

export const notificationMails = defineService(runtime => {
  const { database } = runtime
  const origin = installation(runtime).address ?? runtime.settings.origin ?? 'http://localhost'
  let timer: NodeJS.Timeout | undefined
  let isEnded = false
  let isAwake = false
  let isDueSoon = false
  runtime.own(() => {
    isEnded = true
    clearTimeout(timer)
  })
  function sleep(time: number): void {
    clearTimeout(timer)
    isDueSoon = false
    if (!isEnded) timer = setTimeout(() => void wake(), Math.min(Math.max(time, 0), maxSleepMs))
  }

  /** Nothing of what was read, archived or switched off meanwhile, or is out of their sight by now. */
  function findTold(userId: number, ids: readonly number[]) {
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

  async function wake(): Promise<void> {
    isDueSoon = false
    if (isAwake) return
    // Much of it will have been read until the mail server is back.
    if (mailer(runtime).isHeldUp()) return sleep(maxSleepMs)
    isAwake = true
    let hasFailed = false
    const { due, expired } = planMails(findWaiting(database), Date.now())
    for (const { userId, ids } of due) {
      try {
        const told = findTold(userId, ids)
        if (told)
          await mailer(runtime).send({ to: told.to, ...writeNotificationLetter(told.user, told.unread, origin) })
        if (isEnded) return
        removeWaiting(database, ids)
      } catch (error) {
        if (isEnded) return
        // It waits for the next try, and nobody else has to.
        hasFailed = true
        log('A mail about notifications', error)
      }
    }
    if (isEnded) return
    if (expired.length) removeWaiting(database, expired)
    isAwake = false
    const { next } = planMails(findWaiting(database), Date.now())
    if (hasFailed) sleep(pauseAfterFailure)
    else if (next !== undefined) sleep(next - Date.now())
  }
  sleep(0)
  return {
    /** Something new waits. Much that comes at once is looked at together. */
    set(): void {
      if (isDueSoon) return
      sleep(pauseBetweenLooks)
      isDueSoon = true
    },
  }
})
export default notificationMails
