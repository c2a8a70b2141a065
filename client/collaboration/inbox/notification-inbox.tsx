import '../notifications/notifications.css'
import { followNow } from '#client/controls'
import {
  carryOut,
  component,
  directive,
  ignoreCancel,
  ObservableValue,
  peek,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { NavigationBar } from '#client/navigation'
import {
  Button,
  DialogToggle,
  Empty,
  faceOf,
  findDialog,
  isConfirmed,
  Loaded,
  type MenuItems,
  MenuToggle,
  marksWhenFull,
  moveByArrows,
  SkeletonRows,
  Tab,
  Tabs,
} from '#client/ui'
import type { Notification } from '#contract/notifications'
import type { User } from '#contract/users'
import { activityTypes } from '#shared/constants/data-model/activities'
import { getUniversalDateTime } from '#shared/dates/zones'
import { getStartOfTheWeek } from '#shared/formats/dates'
import { NotificationRow } from '../notifications/notification-row'
import { groupByDate } from './date-groups'
import { type InboxFilter, openInbox } from './open-inbox'
import { inboxTabs, tabOf } from './tabs'

const hour = 3_600_000

/** All notifications of the user, the newest first, by kind and by sender. */
export const NotificationInbox = component('tavrikNotificationInbox', (_, scope) => {
  const storage = scope.service('SessionStorageService')
  const tabId$ = scope.PersistedObservableValue({ key: 'tavrik-inbox-selected-tab-id', value: 'all', storage })
  const sender$ = scope.PersistedObservableValue<User | null>({
    key: 'tavrik-inbox-selected-sender',
    value: null,
    storage,
  })
  const tab$ = scope.ComputedObservableValue(() => tabOf(tabId$.getValue()))
  const filter$ = scope.ComputedObservableValue((): InboxFilter => {
    const senderId = sender$.getValue()?.id
    return { ...tab$.getValue().filter, ...(senderId && { senderId }) }
  })
  const newestId$ = ObservableValue(0)
  const service = scope.service('NotificationService')
  const settings = findDialog(scope, 'NotificationSettingsDialog')
  if (tavrikIsOnMobilePhone) scope.own(scope.service('PrimaryScrollerService').pretendPrimaryScrollerIsActive())

  const confirm = (act: 'DEPRECATE_ALL' | 'RESTORE_ALL') =>
    isConfirmed(
      scope.service('TavrikConfirmService').confirm({
        text: text(`${act}_NOTIFICATION_CONFIRMATION`),
        okButtonText: text(act),
        showCancelButton: true,
      }),
    )
  /**
   * All that the tab and the sender leave, shown or not. What comes while this waits for an answer or a connection nobody has seen.
   */
  const whereAll = () => ({ ...peek(filter$), lastNotificationId: peek(newestId$) })
  const markAllAsRead = () => {
    if (peek(newestId$)) carryOut(service.markAsRead(whereAll(), { invokedByUser: true }))
  }
  async function deprecateAll(): Promise<void> {
    const where = whereAll()
    if (peek(newestId$) && (await confirm('DEPRECATE_ALL'))) carryOut(service.deprecate(where))
  }
  async function restoreAll(): Promise<void> {
    const where = whereAll()
    if (peek(newestId$) && (await confirm('RESTORE_ALL'))) carryOut(service.restore(where))
  }
  const bar = directive(marksWhenFull)
  const isEmpty = () => !newestId$.getValue()
  const isArchive = () => tab$.getValue().id === 'archived'
  const allItems = (): MenuItems => [
    { title: text('NOTIFICATIONS.MARK_ALL_AS_READ'), icon: 'checks', isDisabled: isEmpty(), onPress: markAllAsRead },
    isArchive()
      ? { title: text('RESTORE_ALL'), icon: 'archive-off', isDisabled: isEmpty(), onPress: () => void restoreAll() }
      : { title: text('DEPRECATE_ALL'), icon: 'archive', isDisabled: isEmpty(), onPress: () => void deprecateAll() },
    settings && {
      title: text('NOTIFICATION_SETTINGS'),
      icon: 'settings',
      onPress: () => void settings({}).open().catch(ignoreCancel),
    },
  ]

  const selectSender = () =>
    scope
      .service('TavrikUiDialogService')
      .createDialog(
        'SelectPersonDialog',
        { excludedUserIds: [peek(scope.service('AuthenticationService').currentUser$)?.id ?? 0], showAddMember: false },
        { mode: 'dropdown' },
      )

  function drawTools() {
    if (tavrikIsOnMobilePhone)
      return (
        <MenuToggle items={allItems}>
          <Button kind="quiet" icon="dots" label={text('ACTIVITIES.MORE')} />
        </MenuToggle>
      )
    return (
      <>
        <Button kind="quiet" icon="checks" disabled={isEmpty()} onPress={markAllAsRead}>
          <span class="ui-word">{text('NOTIFICATIONS.MARK_ALL_AS_READ')}</span>
        </Button>
        {isArchive() ? (
          <Button kind="quiet" icon="archive-off" disabled={isEmpty()} onPress={() => void restoreAll()}>
            <span class="ui-word">{text('RESTORE_ALL')}</span>
          </Button>
        ) : (
          <Button kind="quiet" icon="archive" disabled={isEmpty()} onPress={() => void deprecateAll()}>
            <span class="ui-word">{text('DEPRECATE_ALL')}</span>
          </Button>
        )}
        {settings && (
          <DialogToggle opens={() => settings({})}>
            <Button kind="quiet" icon="settings" label={text('NOTIFICATION_SETTINGS')} />
          </DialogToggle>
        )}
      </>
    )
  }

  return () => {
    const sender = sender$.getValue()
    return (
      <main class="ui-sheet">
        <NavigationBar>{drawTools()}</NavigationBar>
        <div class="ui-bar ui-bar--line tavrik-inbox__bar" ref={bar}>
          <Tabs label={text('NOTIFICATIONS.POPUP.HEADER')} value$={tabId$}>
            {inboxTabs.map(({ id, translateId, icon }) => (
              <Tab key={id} of={id} icon={icon}>
                {text(translateId)}
              </Tab>
            ))}
          </Tabs>
          <span class="ui-push" />
          <DialogToggle opens={selectSender} onResult={(user: User) => sender$.setValue(user)}>
            {tavrikIsOnMobilePhone && !sender ? (
              <Button kind="quiet" icon="user" label={text('NOTIFICATIONS.FROM_ANYBODY')} />
            ) : (
              <Button kind="quiet" icon="user">
                {sender ? (
                  text('NOTIFICATIONS.FROM', { name: faceOf(sender).name })
                ) : (
                  <span class="ui-word">{text('NOTIFICATIONS.FROM_ANYBODY')}</span>
                )}
              </Button>
            )}
          </DialogToggle>
          {sender && (
            <Button
              kind="quiet"
              icon="x"
              label={text('NOTIFICATIONS.FROM_ANYBODY')}
              onPress={() => sender$.setValue(null)}
            />
          )}
        </div>
        <InboxList
          key={`${tabId$.getValue()} ${sender?.id ?? ''}`}
          tabId={tabId$.getValue()}
          filter={filter$.getValue()}
          newestId$={newestId$}
        />
      </main>
    )
  }
})

interface InboxListProps {
  tabId: string
  filter: InboxFilter
  newestId$: ObservableValue<number>
}

const InboxList = component<InboxListProps>('tavrikInboxList', ({ tabId$, filter$, newestId$ }, scope) => {
  const inbox = openInbox(scope, peek(filter$), newestId$)
  const urls = scope.service('TavrikUrlService')
  const format = scope.service('FormatService')
  const now$ = followNow(scope, hour)
  const { getTimezone, getUserSettings } = scope.service('AuthenticationService')
  const days = () => {
    const read = getUniversalDateTime({ timezone: getTimezone() })
    return {
      dayOf: ({ created_at }: Notification) => (created_at ? read(created_at)?.toPlainDate() : undefined),
      today: (read(now$.getValue()) as Temporal.ZonedDateTime).toPlainDate(),
      firstDayOfWeek: getStartOfTheWeek(getUserSettings().startOfTheWeek).isoWeekday,
    }
  }
  const isOpen = ({ shortId }: Notification) => {
    const { name, params } = urls.state$.getValue()
    return name === 'inbox.notification' && params.notificationShortId === shortId
  }

  function open(notification: Notification, event: MouseEvent): void {
    const { id, shortId, activityType, activityUUID, listEntryId, listId, workspaceId, deprecated_at } = notification
    const { COMMENT, MEETING } = activityTypes.TYPE
    const isChatMessage = (activityType === COMMENT || activityType === MEETING) && !listEntryId && activityUUID
    if (isChatMessage) {
      // The chat marks its messages read when it shows them.
      scope
        .service('OpenChatService')
        .openChatOverlayAndHighlightActivity({ ...(listId ? { listId } : { workspaceId }), activityUUID })
        .catch(scope.service('ChatService').tellFailure)
      return
    }
    const where = { notificationId: id, isDeprecated: Boolean(deprecated_at) }
    carryOut(scope.service('NotificationService').markAsRead(where))
    void urls.goToState({ name: 'inbox.notification', params: { notificationShortId: shortId }, event })
  }

  const whenOf = (notification: Notification, group: string) =>
    group === 'today' || group === 'yesterday'
      ? format.timeLocale(notification.created_at)
      : format.dateLocaleHumanized(notification.created_at, false)
  const empty = () => {
    const tab = tabId$.getValue()
    const isUnread = tab === 'unread'
    return (
      <Empty
        icon="inbox"
        title={text(isUnread ? 'NOTIFICATIONS.POPUP.NO_UNREAD_NOTIFICATIONS' : 'NOTIFICATIONS.POPUP.NO_NOTIFICATIONS')}
        text={tab === 'all' ? text('NOTIFICATIONS.POPUP.WHAT_COMES_HERE') : undefined}
      />
    )
  }

  /** Each notice has up to five things to press: nobody goes through hundreds of them by Tab. */
  const moves = directive((box: HTMLElement) =>
    scope.listen<KeyboardEvent>(box, 'keydown', event => moveByArrows(box, 'button', event)),
  )
  return () => (
    <div ref={moves} class="tavrik-inbox ui-scroll">
      <Loaded of={inbox} skeleton={<SkeletonRows />} empty={empty()}>
        {notifications => (
          <>
            {groupByDate(notifications, days()).map(({ key, translateId, notifications: group }) => (
              <section key={key} class="tavrik-inbox__group">
                {translateId && <h2 class="tavrik-inbox__day">{text(translateId)}</h2>}
                {group.map(notification => (
                  <NotificationRow
                    key={notification.uuid}
                    notification={notification}
                    isOpen={isOpen(notification)}
                    when={whenOf(notification, key)}
                    onPress={event => open(notification, event)}
                  />
                ))}
              </section>
            ))}
            {inbox.hasOlder$.getValue() && (
              <div class="tavrik-inbox__more">
                <Button
                  kind="quiet"
                  isBusy={inbox.more$.getValue().at === 'loading'}
                  onPress={() => void inbox.loadOlder()}
                >
                  {text(inbox.more$.getValue().at === 'failed' ? 'BUTTONS.TRY_AGAIN' : 'LOAD_MORE')}
                </Button>
              </div>
            )}
          </>
        )}
      </Loaded>
    </div>
  )
})
