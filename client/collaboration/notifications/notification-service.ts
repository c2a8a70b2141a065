/**
 * `NotificationService`: what is new for the user, how much of it in each place, and what becomes of it.
 * The store keeps the new ones current, also before the server has answered. Counts leave out what is muted.
 */
import { isMatch } from 'es-toolkit/compat'
import {
  keepTrying,
  type Needs,
  type Observable,
  ObservableValue,
  Scope,
  TavrikChangeCallbackMixin,
  text,
} from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List, Workspace } from '#contract/lists'
import type { MinimalNotification, Notification, NotificationUpdate } from '#contract/notifications'
import { doesNotificationMatchFilter, type NotificationFilter } from '#shared/activities/notifications'
import { activityTypes } from '#shared/constants/data-model/activities'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { initialsOf } from '#shared/text/names'
import { type ActivityUser, type ProviderIcon, providerAsUser, providerIconOf } from '../activities/activity-service'
import { countNotifications, type NotificationCounts } from './counts'

const { TYPE, CREATED_IN } = activityTypes

export type NotificationService = ReturnType<typeof makeNotificationService>
declare module '#client/core' {
  interface Services {
    NotificationService: NotificationService
  }
}

/** By the user themselves: they hear of a failure, and can undo it. */
interface ReadOptions {
  invokedByUser?: boolean
}

export const notificationNeeds = [
  'TavrikStore',
  'AuthenticationService',
  'WorkspacesAndListsLiveCache',
  'ApplicationEventBus',
  'TavrikUrlService',
  'TavrikSharedActivityFormatter',
  'appConfig',
] as const

export function makeNotificationService(needed: Needs<(typeof notificationNeeds)[number]>) {
  const { TavrikStore, AuthenticationService, ApplicationEventBus, TavrikUrlService, appConfig } = needed
  const { allListsById$, allWorkspacesById$ } = needed.WorkspacesAndListsLiveCache
  const formatter = needed.TavrikSharedActivityFormatter
  const scope = new Scope('NotificationService')
  const new$ = ObservableValue<readonly MinimalNotification[]>([])
  const isLoading$ = ObservableValue(false)
  const arrivals = TavrikChangeCallbackMixin<Notification>()
  const counts$ = scope.ComputedObservableValue(() =>
    countNotifications(new$.getValue(), allListsById$.getValue(), allWorkspacesById$.getValue()),
  )
  const slice = <Key extends keyof NotificationCounts>(key: Key): Observable<NotificationCounts[Key]> =>
    scope.DistinctObservableValue(() => counts$.getValue()[key])

  let tellLoaded = () => {}
  const firstLoad = new Promise<void>(resolve => {
    tellLoaded = resolve
  })
  const load = keepTrying(TavrikStore, async () => {
    isLoading$.setValue(true)
    try {
      new$.setValue(await TavrikStore.minimalNewNotifications().load())
    } finally {
      isLoading$.setValue(false)
      tellLoaded()
    }
  })
  scope.own(
    TavrikStore.minimalNewNotifications().subscribe(change => {
      void Promise.resolve(change).then(all => new$.setValue(all), load)
    }),
  )
  scope.own(TavrikStore.onReconnectSucceeded(() => load()))
  scope.own(ObservableValue.when(AuthenticationService.currentUser$, () => load()))
  ApplicationEventBus.on('tavrik-received-new-notifications', notifications => {
    for (const notification of notifications) arrivals.triggerChange(notification)
  })

  const update = (where: NotificationFilter, change: NotificationUpdate, options?: object): Promise<unknown> =>
    TavrikStore.dispatch(TavrikStore.notifications().update({ where, update: change }), options)
  const quietly = ({ invokedByUser }: ReadOptions) =>
    invokedByUser ? {} : { failSilently: true, addToUndoStack: false }

  const getNewNotifications = (filterParams: Partial<MinimalNotification> = {}): MinimalNotification[] =>
    new$.getValue().filter(notification => isMatch(notification, filterParams))
  const markAsRead = (where: NotificationFilter, options: ReadOptions = {}) =>
    update(where, { isNew: false, isRead: true }, quietly(options))
  /**
   * Nothing is asked of the server where nothing is new. A page may begin with the place that is opened. What comes
   * while this waits for a connection was not read, so it names the last one that is known now.
   */
  async function markNewAsRead(where: NotificationFilter): Promise<void> {
    // A place that the server does not know yet has no number, and no number means all places.
    if (!where.listId && !where.workspaceId) return
    await firstLoad
    const present = getNewNotifications().filter(notification => doesNotificationMatchFilter(notification, where))
    const lastNotificationId = Math.max(0, ...present.map(({ id }) => id))
    if (lastNotificationId) await markAsRead({ ...where, lastNotificationId })
  }

  const nameSender = ({ senderId, senderDisplayname, provider }: Notification) =>
    senderId ? senderDisplayname || text('UNKNOWN_USER') : formatter.nameProvider(provider)

  function nameOfPlace(notification: Notification): string | null | undefined {
    if (notification.notificationType === notificationTypes.PRIVATE_CHAT) return undefined
    if (notification.activityCreated_in === CREATED_IN.WORKSPACE) return notification.workspaceName
    if (notification.activityCreated_in === CREATED_IN.LIST) return notification.listName
    return notification.activityCreated_in === CREATED_IN.LIST_ENTRY
      ? notification.listEntryDisplayString || text('LIST_ENTRIES.UNTITLED_ENTRY')
      : undefined
  }

  return {
    minimalNewNotifications$: new$.readOnly(),
    minimalNewNotificationsAreLoading$: isLoading$.readOnly(),
    newNotificationsCount$: slice('total'),
    newNotificationsCountPerList$: slice('perList'),
    newNotificationsCountPerListAndEntry$: slice('perListAndEntry'),
    newNotificationsCountPerWorkspace$: slice('perWorkspace'),
    aggregatedNewNotificationsCountPerWorkspace$: slice('aggregatedPerWorkspace'),
    /** With muted ones, unless `isMuted` says otherwise. */
    getNewNotifications,
    getNewNotificationsCount: (filterParams?: Partial<MinimalNotification>): number =>
      getNewNotifications(filterParams).length,
    onChange: (callback: () => void) => new$.onChange(() => callback()),
    /** Hears of each that the server has just made for this app. */
    onNewNotification: arrivals.onChange,

    markAsRead,
    markNewAsRead,
    markAsUnread: (where: NotificationFilter, options: ReadOptions = {}) =>
      update(where, { isNew: true, isRead: false }, quietly(options)),
    deprecate: (where: NotificationFilter) => update(where, { isDeprecated: true, isRead: true, isNew: false }),
    restore: (where: NotificationFilter) => update({ ...where, isDeprecated: true }, { isDeprecated: false }),
    addBookmark: (where: NotificationFilter) => update(where, { isBookmarked: true }),
    removeBookmark: (where: NotificationFilter) => update(where, { isBookmarked: false }),

    async setListMuted({ list, isMuted }: { list: Pick<List, 'id'>; isMuted: boolean }): Promise<void> {
      const notificationSettingsPerList = {
        ...AuthenticationService.getUserSettings().notificationSettingsPerList,
        [list.id]: { muted_at: isMuted ? new Date().toISOString() : null },
      }
      await TavrikStore.dispatch(TavrikStore.currentUser().updateSettings({ notificationSettingsPerList }))
    },

    onEntryOpened: ({ listId, id }: Pick<ListEntry, 'listId' | 'id'>) =>
      id === undefined ? Promise.resolve() : markNewAsRead({ listId, listEntryId: id }),
    onListOpened: ({ id }: Pick<List, 'id'>) =>
      markNewAsRead({ listId: id, notificationType: notificationTypes.LIST_SHARE }),
    onWorkspaceOpened: ({ id }: Pick<Workspace, 'id'>) =>
      markNewAsRead({ workspaceId: id, notificationType: notificationTypes.WORKSPACE_SHARE }),

    /** Plain texts, for toasts and notices. */
    formatNotification(notification: Notification): { title?: string; message: string } {
      if (notification.activityType !== TYPE.COMMENT || notification.notificationType === notificationTypes.REACTION)
        return { message: formatter.writeNotification(notification) }
      const sender = nameSender(notification)
      const place = nameOfPlace(notification)
      return { title: place ? `${sender} (${place})` : sender, message: notification.activityMessage ?? '' }
    },
    getNotificationUser(notification: Notification): ActivityUser {
      const { senderId, senderDisplayname = '' } = notification
      if (!senderId) return providerAsUser(formatter.nameProvider(notification.provider))
      return {
        id: senderId,
        displayname: senderDisplayname,
        fullname: notification.senderFullname ?? '',
        imageLink: notification.senderImageLink,
        initials: notification.senderInitials ?? initialsOf(senderDisplayname),
        username: notification.senderUsername ?? '',
        isImagePreferred: notification.senderIsImagePreferred ?? false,
      }
    },
    getNotificationProviderForResourceIcon: ({ provider }: Notification): ProviderIcon =>
      providerIconOf(provider, formatter.nameProvider(provider)),

    goToResourceStateForNotification(notification: Notification): Promise<unknown> {
      const own = appConfig.getInContext('goToResourceStateForNotification')
      if (own) return own(notification)
      const { activityType, activityUUID, listEntryShortId, listShortId, workspaceShortId } = notification
      const isMessage = activityType === TYPE.COMMENT || activityType === TYPE.MEETING
      const chat = appConfig.get('supportsChats') && isMessage && activityUUID ? { activityUUID } : {}
      if (listEntryShortId && listShortId)
        return TavrikUrlService.goToEntryState({ listShortId, entryAllId: listEntryShortId })
      if (listShortId) return TavrikUrlService.goToListState({ listShortId, ...chat })
      if (workspaceShortId) return TavrikUrlService.goToWorkspaceState({ workspaceShortId, ...chat })
      console.warn('Unhandled notification click:', notification)
      return Promise.resolve()
    },
  }
}
