/** One person's notifications, as far as they may still see what they tell of. */
import { isEqual } from 'es-toolkit'
import type { Activity, ValueChange } from '#contract/activities'
import type { QueryOf } from '#contract/define'
import type { MinimalNotification, Notification, NotificationPage } from '#contract/notifications'
import type { User } from '#contract/users'
import { getEnrichmentSummary } from '#shared/activities/enrichment-summary'
import { countsAsNew, senderFieldsOf, toMinimal } from '#shared/activities/notification-states'
import { doesNotificationMatchFilter, type NotificationFilter } from '#shared/activities/notifications'
import { type AppType, apps } from '#shared/apps/apps'
import { enrichmentTypes } from '#shared/constants/data-model/activities'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { type ActivityReadScope, openActivityReadScope } from '../activities/read-scope'
import { findActivity } from '../activities/records'
import { columnOfAllId } from '../core/table'
import { heldLists } from '../entries/held-lists'
import type { ReadContext } from '../rights/rights'
import { translatorFor } from '../texts'
import { findNotifications } from './records'

const { LIST_SHARE, WORKSPACE_SHARE, REMINDER } = notificationTypes
/** So many are read at a time. */
const pieceLength = 500
const maxPageLength = 1000
/** What concerns a person does so in each of their apps. */
export const allAppTypes = Object.keys(apps) as AppType[]

/** Whether it tells somebody of nothing but that they were taken off an entry. */
function tellsOfOwnEnd({ receiverId, activityChangedData }: Partial<Notification>): boolean {
  const { persons } = (activityChangedData ?? {}) as { persons?: ValueChange }
  return receiverId !== undefined && isEqual([persons?.valueFrom, persons?.valueTo], [[receiverId], []])
}

/** Of a share hears also who may read nothing there, and of the end of their part in an entry who no longer sees it. */
export function seesNotification(sight: ActivityReadScope, notification: Partial<Notification>): boolean {
  const { notificationType, listId, workspaceId, listEntryUUID, activityBulk_rowcount } = notification
  if (tellsOfOwnEnd(notification)) return sight.sees({ ...notification, listEntryUUID: null, isBulk: false })
  if (notificationType === LIST_SHARE) return Boolean(sight.reachOf(listId as number))
  if (notificationType === WORKSPACE_SHARE) return Boolean(sight.rightInWorkspace(workspaceId as number))
  if (notificationType === REMINDER && !sight.seesEntry(listId as number, listEntryUUID as string)) return false
  return sight.sees({ ...notification, isBulk: Boolean(activityBulk_rowcount) })
}

/** Of the caller, who is signed in. */
export function openInbox(from: ReadContext) {
  const { database } = from
  const user = from.caller.user as User
  const sight = openActivityReadScope(from)
  const sees = (notification: Notification) =>
    notification.receiverId === user.id && seesNotification(sight, notification)

  /** What a comment says, or else what it carries. */
  function quote({ message, enrichments = [] }: Activity): string | null {
    const [only] = enrichments
    if (message || !only) return message ?? null
    const translate = translatorFor(user)
    const { type, listId = 0, listEntryUUID = '' } = only
    if (enrichments.length === 1 && type === enrichmentTypes.LIST_ENTRY && sight.seesEntry(listId, listEntryUUID)) {
      const entry = heldLists(database).open(listId).get(listEntryUUID)
      if (entry) return entry.displayString || translate('LIST_ENTRIES.UNTITLED_ENTRY')
    }
    const { translateId, translateValues } = getEnrichmentSummary(enrichments)
    return translate(translateId, translateValues)
  }

  function show(notification: Notification): Notification {
    const { notificationType, senderId, activityId, reminderId } = notification
    const sender = senderId ? sight.readPerson(senderId) : undefined
    const activity = activityId ? findActivity(database, activityId) : undefined
    const reminder = reminderId
      ? database.prepare('SELECT checked_at AS reminderChecked_at FROM reminders WHERE id = ?').get(reminderId)
      : undefined
    const isReaction = notificationType === notificationTypes.REACTION
    return {
      ...notification,
      ...reminder,
      appTypes: allAppTypes,
      ...(activity && {
        ...(isReaction ? { activityParentMessage: activity.message ?? null } : { activityMessage: quote(activity) }),
        activityChangedData: sight.showChange(notification.activityChangedData ?? activity.changedData) ?? null,
      }),
      ...(sender && senderFieldsOf(sender)),
    }
  }

  /** Their numbers are in the order of their times. */
  function* walk(filter: NotificationFilter, direction = 'desc'): Generator<Notification> {
    const [compare, order] = direction === 'asc' ? ['>', 'ASC'] : ['<', 'DESC']
    const one = typeof filter.notificationId === 'number' ? [filter.notificationId] : []
    const narrowed = `${filter.isNew === true ? 'AND isNew = 1' : ''} ${one.length ? 'AND id = ?' : ''}`
    const where = `receiverId = ? AND id ${compare} ? ${narrowed} ORDER BY id ${order} LIMIT ${pieceLength}`
    for (let last: number | undefined = direction === 'asc' ? 0 : Number.MAX_SAFE_INTEGER; last !== undefined; ) {
      const piece: Notification[] = findNotifications(database, where, user.id, last, ...one)
      yield* piece.filter(each => doesNotificationMatchFilter(each, filter) && sees(each))
      last = piece[pieceLength - 1]?.id
    }
  }

  const readNew = (): MinimalNotification[] => [...walk({ isNew: true }, 'asc')].filter(countsAsNew).map(toMinimal)

  function readPage({
    skip = 0,
    limit = 15,
    direction,
    ...filter
  }: QueryOf<'GET users/me/notifications'>): NotificationPage {
    const end = skip + Math.min(limit, maxPageLength)
    const found: Notification[] = []
    for (const each of walk(filter as NotificationFilter, direction)) if (found.push(each) > end) break
    return {
      notifications: found.slice(skip, end).map(show),
      thereAreMoreResults: found.length > end,
      newNotificationsCount: readNew().length,
    }
  }

  function find(allId: string | number): Notification | undefined {
    const [notification] = findNotifications(database, `${columnOfAllId(allId)} = ?`, allId)
    return notification && sees(notification) ? show(notification) : undefined
  }

  return { sees, show, walk, readNew, readPage, find }
}
