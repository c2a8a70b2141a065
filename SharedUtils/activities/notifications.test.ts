import { expect, test } from 'vitest'
import type { Notification } from '#contract/notifications'
import { doesNotificationMatchFilter, getNotificationTriggerTypeId, type NotificationFilter } from './notifications'

const comment: Partial<Notification> = {
  id: 7,
  listId: 1,
  notificationType: 'subscription',
  activityType: 0,
  isRead: false,
  isNew: true,
  bookmarked_at: null,
  updated_at: '2031-03-02T10:00:00.000Z',
}
const archived = { ...comment, deprecated_at: '2031-03-03T10:00:00.000Z' }

test.each<[NotificationFilter, boolean]>([
  [{}, true],
  [{ notificationId: 7, listId: 1, activityType: 0, notificationType: 'subscription', isRead: false }, true],
  [{ lastNotificationId: 7 }, true],
  [{ lastNotificationId: 6 }, false],
  [{ listId: 2 }, false],
  [{ listId: 1, listEntryId: null }, true],
  [{ listId: null }, false],
  [{ senderId: 3 }, false],
  [{ listId: '2' as never, isRead: null }, true],
  [{ isNew: false }, false],
  [{ isBookmarked: false }, true],
  [{ isBookmarked: true }, false],
  [{ reminderIds: [] }, false],
  [{ updatedOrCreatedSince: '2031-03-02T11:00:00.000+01:00' }, true],
  [{ updatedOrCreatedSince: '2031-03-02T10:00:00.001Z' }, false],
])('a notification and the filter %j: %s', (filter, isMeant) => {
  expect(doesNotificationMatchFilter(comment, filter)).toBe(isMeant)
  expect(doesNotificationMatchFilter(archived, filter)).toBe(false)
  expect(doesNotificationMatchFilter(archived, { ...filter, isDeprecated: true })).toBe(isMeant)
})

test.each([
  ['reminder', null, 'reminders'],
  ['mention', 0, 'mentions'],
  ['subscription', 0, 'comments'],
  ['privateChat', 0, 'comments'],
  ['subscription', 2, 'activities'],
  ['listShare', 1, 'general'],
])('%s of activity type %s falls under %s', (notificationType, activityType, trigger) =>
  expect(getNotificationTriggerTypeId({ notificationType, activityType })).toBe(trigger),
)
