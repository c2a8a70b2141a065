/**
 * Sends to phones what waits for them. What was due while the server stood, or the push service could not be reached,
 * still goes out for an hour.
 */
import { readAccount } from '../accounts/people'
import { findActivity } from '../activities/records'
import { openActivitySight } from '../activities/sight'
import { log } from '../log'
import { openInbox } from '../notifications/inbox'
import { defineService } from '../service'
import { writePush } from './message'
import { type PushMessage, type PushOutcome, pushService } from './push-service'
import { pushSetup } from './settings'
import { findWaiting, removePhone, removeWaiting, type WaitingPush, wantsPush } from './waiting'

/** In milliseconds. */
const pauseAfterTrouble = 30_000
/** So many are sent side by side. */
const maxAtOnce = 20

export const pushCourier = defineService(runtime => {
  const { database } = runtime
  let timer: NodeJS.Timeout | undefined
  let [isEnded, isBusy, isWanted] = [false, false, false]
  runtime.own(() => {
    isEnded = true
    clearTimeout(timer)
  })

  /** Nothing of what was read, archived or switched off meanwhile, or is out of their sight by now. */
  function write({ userId, notificationId }: WaitingPush): PushMessage | undefined {
    const user = readAccount(database, userId)
    if (!user || user.deprecated_at) return undefined
    const from = { database, caller: { user } }
    const inbox = openInbox(from)
    const notification = inbox.find(notificationId)
    if (!notification || notification.isRead || notification.deprecated_at || !wantsPush(user, notification))
      return undefined
    const activity = notification.activityId ? findActivity(database, notification.activityId) : undefined
    const badge = inbox.readNew().filter(({ isMuted }) => !isMuted).length
    return writePush(user, notification, activity && openActivitySight(from).show(activity), badge)
  }

  /** One that can't be written must not hold up everybody else's. */
  function tryToWrite(push: WaitingPush): PushMessage | undefined {
    try {
      return write(push)
    } catch (error) {
      log('A push to a phone', error)
      return undefined
    }
  }

  async function deliver(push: WaitingPush): Promise<PushOutcome> {
    const message = tryToWrite(push)
    const outcome = message ? await pushService(runtime).send(push.deviceToken, message) : 'refused'
    if (isEnded) return outcome
    if (outcome === 'gone') removePhone(database, push.deviceToken)
    else if (outcome !== 'trouble') removeWaiting(database, push)
    return outcome
  }

  async function workOff(): Promise<void> {
    isBusy = true
    let hasTrouble = false
    try {
      do {
        isWanted = false
        let waiting = findWaiting(database, maxAtOnce)
        while (waiting.length && !hasTrouble && !isEnded) {
          hasTrouble = (await Promise.all(waiting.map(deliver))).includes('trouble')
          if (!isEnded && !hasTrouble) waiting = findWaiting(database, maxAtOnce)
        }
      } while (isWanted && !hasTrouble && !isEnded)
    } catch (error) {
      hasTrouble = true
      log('A push to a phone', error)
    } finally {
      isBusy = false
    }
    if (hasTrouble && !isEnded) timer = setTimeout(wake, pauseAfterTrouble)
  }

  function wake(): void {
    isWanted = true
    if (isBusy || isEnded || !pushSetup(runtime)) return
    clearTimeout(timer)
    void workOff()
  }
  wake()
  return { wake }
})
export default pushCourier
