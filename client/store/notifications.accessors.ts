/*
 * Gives access to notifications in two forms: the full ones, which can be loaded, updated and
 * watched, and a minimal list of the new ones. Subscribers to the full ones get the changes, while
 * those to the minimal list get a list.
 */
import type { ActionObject } from '#contract/define'
import type { MinimalNotification, Notification, NotificationUpdate } from '#contract/notifications'
import type { NotificationFilter } from '#shared/activities/notifications'
import type { Blocks, RecordChanges } from './building-blocks'

function makeNotificationAccessors({ makeLoader, makeLoaders, makeSubscribe, makeActionBuilder }: Blocks) {
  // Shared by `load` and the subscription below, so that a reload asks for the same thing as the
  // first load.
  const loadNew = makeLoader('load', 'MINIMAL_NEW_NOTIFICATIONS', {}, 'short')
  return {
    notifications: () => ({
      ...makeLoaders('NOTIFICATIONS', {}, ['load', 'loadUsingAllId']),
      update: makeActionBuilder({}, 'UPDATE_NOTIFICATIONS') as (payload: {
        where: NotificationFilter
        update: NotificationUpdate
      }) => ActionObject<'UPDATE_NOTIFICATIONS'>,
      /** New and archived ones come as `changed`, too. */
      subscribe: makeSubscribe({
        resource: 'NOTIFICATIONS',
        identifiers: {},
        transform: ({ changes }) => changes as RecordChanges<Notification>,
      }),
    }),
    minimalNewNotifications: () => ({
      load: loadNew,
      /** The callback gets all of them. */
      subscribe: makeSubscribe({
        resource: 'MINIMAL_NEW_NOTIFICATIONS',
        identifiers: {},
        // The changed records are taken as the whole list, not merged into an earlier one; if
        // there are none, the list is empty.
        transform: ({ changes }) =>
          changes.reloadNeeded ? loadNew() : ((changes.changed ?? []) as readonly MinimalNotification[]),
      }),
    }),
  }
}
export default makeNotificationAccessors

declare module '#client/store' {
  interface AccessorAreas {
    notifications: ReturnType<typeof makeNotificationAccessors>
  }
}
declare module '#client/core' {
  interface ApplicationEvents {
    'tavrik-received-new-notifications': [readonly Notification[]]
  }
}
