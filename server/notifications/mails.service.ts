/** Sends what people want to be told by mail. What was due while the server stood still goes out when it starts. */
import { readAccount } from '../accounts/people'
import { log } from '../log'
import { installation } from '../mail/installation'
import { mailer } from '../mail/mailer.service'
import { defineService } from '../service'
import { openInbox } from './inbox'
import { writeNotificationLetter } from './letter'
import { findWaiting, planMails, removeWaiting, wantsMail } from './mails'

/** In milliseconds. Timers stand still while a machine sleeps. */
const maxSleepMs = 60_000
const pauseAfterFailure = 60_000
const pauseBetweenLooks = 200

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
