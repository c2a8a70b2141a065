/** The notifications of the inbox: pages of what the user asked for, kept current by the store. */
import { orderBy } from 'es-toolkit'
import { keepTrying, type ObservableValue, peek, type Scope } from '#client/core'
import type { Notification } from '#contract/notifications'
import { doesNotificationMatchFilter, type NotificationFilter } from '#shared/activities/notifications'
import { type PagedList, pagedList } from '../paged-list'

const pageSize = 50

export type InboxFilter = Omit<NotificationFilter, 'reminderIds'>

/** `newestId$` is set to the newest that is shown: what is done with all of them means none that comes later. */
export function openInbox(
  scope: Scope,
  filter: InboxFilter,
  newestId$: ObservableValue<number>,
): PagedList<Notification> {
  const notifications = scope.service('TavrikStore').notifications()
  const { currentUser$ } = scope.service('AuthenticationService')
  const { appType } = scope.service('globals')
  /** All pages alike: else positions would no longer agree with those of the server. */
  const isShown = (notification: Notification): boolean =>
    notification.receiverId === peek(currentUser$)?.id &&
    !notification.isMuted &&
    (notification.appTypes?.includes(appType) ?? notification.appType === appType) &&
    doesNotificationMatchFilter(notification, filter)

  const inbox = pagedList<Notification>(scope, {
    load: async ({ skip, limit }) => {
      const page = await notifications.load({ ...filter, skip, limit })
      return { records: page.notifications, thereAreMoreResults: page.thereAreMoreResults }
    },
    sort: records => orderBy(records, ['created_at', 'id'], ['desc', 'desc']),
    firstPage: pageSize,
    pageSize,
    canTarget: false,
  })
  scope.own(inbox.records$.stream(shown => newestId$.setValue(Math.max(0, ...shown.map(({ id }) => id)))))
  const reload = keepTrying(scope, () => inbox.reload())
  scope.own(
    notifications.subscribe(({ changed = [], reloadNeeded }) => {
      if (reloadNeeded) return reload()
      inbox.remove(changed.filter(each => !isShown(each)).map(({ uuid }) => uuid))
      const held = peek(inbox.records$).at(-1)
      // What is older than all that is held comes with its page.
      const isInReach = ({ created_at }: Notification) =>
        !peek(inbox.hasOlder$) || !held || (created_at ?? '') >= (held.created_at ?? '')
      inbox.add(changed.filter(each => isShown(each) && isInReach(each)))
    }),
  )
  return inbox
}
