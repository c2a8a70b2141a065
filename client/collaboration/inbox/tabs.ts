/*
 * Holds the tabs of the inbox as data, each with its label and the filter that `openInbox`
 * understands, and finds one by its id.
 */
import type { TextKey } from '#client/core'
import type { IconName } from '#client/ui'
import { activityTypes } from '#shared/constants/data-model/activities'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import type { InboxFilter } from './open-inbox'

export interface InboxTab {
  id: string
  translateId: TextKey
  icon?: IconName
  filter: InboxFilter
}

/**
 * The type demands at least one tab, so `inboxTabs[0]` exists for `tabOf` to fall back on. An
 * empty filter sets no condition.
 */
export const inboxTabs: readonly [InboxTab, ...InboxTab[]] = [
  { id: 'all', translateId: 'NOTIFICATIONS.POPUP.STATE_ALL', filter: {} },
  { id: 'unread', translateId: 'NOTIFICATIONS.POPUP.STATE_UNREAD', icon: 'mail', filter: { isRead: false } },
  { id: 'mentions', translateId: 'MENTIONS', icon: 'at', filter: { notificationType: notificationTypes.MENTION } },
  {
    id: 'comments',
    translateId: 'QUOTAS.COMMENTS',
    icon: 'message-circle',
    filter: { activityType: activityTypes.TYPE.COMMENT },
  },
  { id: 'bookmarked', translateId: 'BOOKMARKED', icon: 'bookmark', filter: { isBookmarked: true } },
  { id: 'archived', translateId: 'GLOBAL_SEARCH.ARCHIVE', icon: 'archive', filter: { isDeprecated: true } },
]
/**
 * `'mentions'` finds its tab, while null and an id that no tab has both give the first, `all`.
 */
export const tabOf = (id: string | null): InboxTab => inboxTabs.find(tab => tab.id === id) ?? inboxTabs[0]
