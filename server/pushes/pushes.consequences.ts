/** Phones hear of new notifications, as far as their owners want to. */
import type { Notification } from '#contract/notifications'
import { readAccount } from '../accounts/people'
import { defineConsequences } from '../consequences'
import { pushCourier } from './pushes.service'
import { pushSetup } from './settings'
import { queuePushes, wantsPush } from './waiting'

export default defineConsequences({
  schedule({ runtime, database, changes, now }) {
    if (!pushSetup(runtime)) return
    for (const { resource, before, after } of changes) {
      if (resource !== 'NOTIFICATION' || before || !after) continue
      const receiver = readAccount(database, (after as Notification).receiverId as number)
      if (receiver && wantsPush(receiver, after)) queuePushes(database, after, now)
    }
  },
  tell({ runtime, changes }) {
    if (changes.some(({ resource, before }) => resource === 'NOTIFICATION' && !before)) pushCourier(runtime).retry()
  },
})
