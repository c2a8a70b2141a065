/**
 * Sends to phones what waits for them. What was due while the server stood, or the push service could not be reached,
 * still goes out for an hour.
 */
import { readAccount } from '../accounts/people'
import { openActivityReadScope } from '../activities/read-scope'
import { findActivity } from '../activities/records'
import { openInbox } from '../notifications/inbox'
import type { Runtime } from '../runtime'
import { defineWorker, Postponed } from '../worker'
import { writePush } from './message'
import { type PushMessage, pushService } from './push-service'
import { pushSetup } from './settings'
import { findWaiting, removePhone, removeWaiting, type WaitingPush, wantsPush } from './waiting'

/** In milliseconds. */
const pauseAfterTrouble = 30_000
/** So many are sent side by side. */
const maxAtOnce = 20

/** Nothing of what was read, archived or switched off meanwhile, or is out of their sight by now. */
function write({ database }: Runtime, { userId, notificationId }: WaitingPush): PushMessage | undefined {
  const user = readAccount(database, userId)
  if (!user || user.deprecated_at) return undefined
  const from = { database, caller: { user } }
  const inbox = openInbox(from)
  const notification = inbox.find(notificationId)
  if (!notification || notification.isRead || notification.deprecated_at || !wantsPush(user, notification))
    return undefined
  const activity = notification.activityId ? findActivity(database, notification.activityId) : undefined
  const badge = inbox.readNew().filter(({ isMuted }) => !isMuted).length
  return writePush(user, notification, activity && openActivityReadScope(from).showWithoutEmail(activity), badge)
}

export const pushCourier = defineWorker({
  about: 'A push to a phone',
  lanes: maxAtOnce,
  next: (runtime, { others }) =>
    pushSetup(runtime)
      ? findWaiting(runtime.database, maxAtOnce, others).map(push => ({
          key: `${push.notificationId} ${push.deviceToken}`,
          push,
        }))
      : [],
  async work({ push }, { runtime }) {
    const { database } = runtime
    const message = write(runtime, push)
    const outcome = message ? await pushService(runtime).send(push.deviceToken, message) : 'refused'
    if (outcome === 'trouble') throw new Postponed(pauseAfterTrouble, { forAll: true })
    return () => (outcome === 'gone' ? removePhone(database, push.deviceToken) : removeWaiting(database, push))
  },
})
export default pushCourier
