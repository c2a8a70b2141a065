/** Each person hears at once of their notifications. */
import { groupBy, memoize, uniq } from 'es-toolkit'
import type { Notification } from '#contract/notifications'
import { findPlacedPublicLists, idsOf } from '../accesses/records'
import { findRestrictedAccesses } from '../accesses/restricted'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import { type Consequence, defineConsequences } from '../consequences'
import { findUserIds, listTarget } from '../rights/rights'
import type { Database, Tell } from '../runtime'
import { openInbox } from './inbox'
import { queueMail, wantsMail } from './mails'
import { notificationMails } from './mails.service'
import { maxNamedRecords, type NotificationChange } from './records'

const push = { messagetype: 'push', modelName: 'notifications' } as const

function tellReceiver(database: Database, tell: Tell, userId: number, changes: readonly NotificationChange[]): void {
  const user = readAccount(database, userId)
  if (!user) return
  const isTooMuch = changes.length > maxNamedRecords
  if (isTooMuch || changes.some(({ after }) => !after)) tell.user(userId, { ...push, data: null })
  if (isTooMuch) return
  // What they may see depends on where each device is.
  for (const [action, group] of Object.entries(groupBy(changes, ({ before }) => (before ? 'update' : 'create'))))
    tell.user(userId, caller => {
      const inbox = openInbox({ database, caller })
      const data = group.flatMap(({ after }) => (after && inbox.sees(after) ? inbox.show(after) : []))
      return data.length ? { ...push, action: action as 'create' | 'update', data } : undefined
    })
}

/**
 * Those who see only some entries, and were told of one that has just left their sight: it is no longer counted for them.
 */
function findOutOfSight({ database, changes, now }: Pick<Consequence, 'database' | 'changes' | 'now'>): Set<number> {
  const listIds = changes.flatMap(({ resource, before, after }) =>
    resource === 'LIST_ENTRY' && before && after ? after.listId : [],
  )
  const told = database.prepare(
    `SELECT DISTINCT receiverId, restrictionsId FROM deletedEntries
    JOIN entries USING (listId, uuid) JOIN notifications ON listEntryId = entries.id
    WHERE deletedEntries.listId = ? AND deleted_at = ? AND restrictionsId IS NOT NULL`,
  )
  const userIds = uniq(listIds).flatMap(listId => {
    const restricted = findRestrictedAccesses(database, listId)
    const receivers = restricted.length ? told.all(listId, now) : []
    return restricted.flatMap(({ restrictionsId, userId }) =>
      userId && receivers.some(each => each.receiverId === userId && each.restrictionsId === restrictionsId)
        ? userId
        : [],
    )
  })
  return new Set(userIds)
}

/** Members of a public list notice with the list itself that they have lost it. Nobody else has it among their own. */
function findStrangers(database: Database, changes: readonly ResourceChange[]): number[] {
  return [...findPlacedPublicLists(changes)].flatMap(listId => {
    const members = new Set(findUserIds(database, listTarget(listId)))
    const told = idsOf(database, 'SELECT DISTINCT receiverId AS id FROM notifications WHERE listId = ?', listId)
    return told.filter(id => !members.has(id))
  })
}

export default defineConsequences({
  schedule({ database, changes, now }) {
    const findReceiver = memoize((id: number) => readAccount(database, id))
    for (const { resource, before, after } of changes) {
      if (resource !== 'NOTIFICATION' || before || !after) continue
      const receiver = findReceiver((after as Notification).receiverId as number)
      // Whoever has not registered yet gets the invitation: a mail about the same would follow them in.
      if (receiver?.registered_at && wantsMail(receiver, after)) queueMail(database, after, now)
    }
  },
  tell({ runtime, database, changes, causeOf, now, tell }) {
    for (const userId of new Set([...findOutOfSight({ database, changes, now }), ...findStrangers(database, changes)]))
      runtime.tell.user(userId, { ...push, data: null })
    if (changes.some(({ resource, before }) => resource === 'NOTIFICATION' && !before)) notificationMails(runtime).set()
    const own = changes.filter((change): change is NotificationChange => change.resource === 'NOTIFICATION')
    // Whoever changes them has them. What follows from another change is news to that device as well.
    const isOwnDoing = own.some(change => causeOf(change)?.action === 'UPDATE_NOTIFICATIONS')
    const byReceiver = groupBy(own, ({ before, after }) => (after ?? before)?.receiverId as number)
    for (const [userId, ofOne] of Object.entries(byReceiver))
      tellReceiver(database, isOwnDoing ? tell : runtime.tell, Number(userId), ofOne)
  },
})
