import { expect, test } from 'vitest'
import type { MinimalNotification } from '#contract/notifications'
import { activityTypes } from '#shared/constants/data-model/activities'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import type { Chat } from './chat'
import { countPerChat } from './read-state'

test('the chat of a list counts what is said in it, not that entries were changed or that one is due', () => {
  const { COMMENT, BULK_COUNT, DELETED_ENTRIES, UPDATED_AT } = activityTypes.TYPE
  const { GROUP_CHAT, SUBSCRIPTION, REMINDER } = notificationTypes
  const notifications = [
    { notificationType: GROUP_CHAT, activityType: COMMENT },
    { notificationType: SUBSCRIPTION, activityType: BULK_COUNT },
    { notificationType: SUBSCRIPTION, activityType: DELETED_ENTRIES },
    { notificationType: SUBSCRIPTION, activityType: UPDATED_AT, listEntryId: 7 },
    { notificationType: REMINDER, activityType: null },
  ].map(each => ({ listId: 1, isMuted: false, ...each }) as MinimalNotification)
  expect(countPerChat([{ uuid: 'Talk', listId: 1 } as Chat], notifications)).toEqual({
    Talk: { total: 1, nonMuted: 1 },
  })
})
