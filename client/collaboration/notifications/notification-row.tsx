import './notifications.css'
import type { ComponentChildren } from 'preact'

import {
  carryOut,
  component,
  directive,
  peek,
  restingPress,
  stateLink,
  tavrikIsOnMobilePhone,
  text,
} from '#client/core'
import { Avatar, Button, classes, Icon, KeyboardButton, MenuDialog, type MenuItems, tip } from '#client/ui'
import type { Notification } from '#contract/notifications'
import { activityTypes } from '#shared/constants/data-model/activities'
import { notificationTypes } from '#shared/constants/data-model/notifications'
import { nameWithFolder } from '#shared/places/names'
import { Sentence, strong } from '../activities/sentence'
import { findTextChange, TextChange } from '../activities/text-change'
import { faceOfNotification } from './notification-face'

interface NotificationRowProps {
  notification: Notification
  /** Each is offered unless it is false. */
  offerChangeReadStatus?: boolean
  offerDeprecate?: boolean
  offerBookmark?: boolean
  isOpen?: boolean
  /** The time, or the day where the heading does not say it. */
  when?: ComponentChildren
  onPress?: (event: MouseEvent) => void
}

/** What somebody is told of, as one sentence, with what was said or changed below. */
export const NotificationRow = component<NotificationRowProps>('tavrikNotificationRow', (props, scope) => {
  const { notification$, offerChangeReadStatus$, offerDeprecate$, offerBookmark$, isOpen$, when$, onPress } = props
  const service = scope.service('NotificationService')
  const urls = scope.service('TavrikUrlService')
  const places = scope.service('WorkspacesAndListsLiveCache')
  /** An archived one is found only where archived ones are looked for. */
  const where = () => {
    const { id, deprecated_at } = peek(notification$)
    return { notificationId: id, isDeprecated: Boolean(deprecated_at) }
  }
  const act = (change: (where: { notificationId: number; isDeprecated: boolean }) => Promise<unknown>) => () =>
    carryOut(change(where()))
  const byUser = { invokedByUser: true }

  const opens = directive(
    (element: HTMLElement) => {
      row = element
      return scope.listen<MouseEvent>(element, 'click', event => {
        if (!event.defaultPrevented && !(event.target as Element).closest('a, button')) {
          event.preventDefault()
          onPress(event)
        }
      })
    },
    restingPress(scope, () => openMenu()),
  )

  function drawSentence(notification: Notification, isShown: boolean) {
    const pieces = scope
      .service('TavrikSharedActivityFormatter')
      .tellNotification(notification, { withoutValues: isShown })
    const { listShortId, listId } = notification
    const known = places.allListsById$.getValue()[listId ?? Number.NaN]
    const list = (given: string) =>
      given === known?.name ? nameWithFolder(known, places.allWorkspaces$.getValue()) : given
    const draw = { sender: strong, user: strong, entry: strong, element: strong, list }
    return (
      <div class="tavrik-notification__sentence">
        <KeyboardButton
          data-notice
          label={pieces.map(({ name, text }) => (name === 'list' ? list(text) : text)).join('')}
          onPress={onPress}
        />
        {pieces.map((piece, index) =>
          piece.name === 'list' && listShortId ? (
            <bdi key={index}>
              <a {...stateLink(scope, urls.getListState({ listShortId }))} class="tavrik-notification__list">
                {list(piece.text)}
              </a>
            </bdi>
          ) : (
            // The button says it.
            <span key={index} aria-hidden="true">
              <Sentence pieces={[piece]} draw={draw} />
            </span>
          ),
        )}
        {isShown && ':'}
      </div>
    )
  }

  const items = (): MenuItems => {
    const { isRead, bookmarked_at, deprecated_at } = notification$.getValue()
    return [
      offerChangeReadStatus$.getValue() !== false && {
        title: text(isRead ? 'NOTIFICATIONS.MARK_AS_UNREAD' : 'NOTIFICATIONS.MARK_AS_READ'),
        icon: isRead ? 'mail' : 'check',
        onPress: act(given => (isRead ? service.markAsUnread : service.markAsRead)(given, byUser)),
      },
      offerBookmark$.getValue() !== false && {
        title: text(bookmarked_at ? 'NOTIFICATIONS.REMOVE_BOOKMARK' : 'NOTIFICATIONS.ADD_BOOKMARK'),
        icon: bookmarked_at ? 'bookmark-off' : 'bookmark',
        onPress: act(bookmarked_at ? service.removeBookmark : service.addBookmark),
      },
      offerDeprecate$.getValue() !== false && {
        title: text(deprecated_at ? 'NOTIFICATIONS.RESTORE' : 'NOTIFICATIONS.ARCHIVE'),
        icon: deprecated_at ? 'archive-off' : 'archive',
        onPress: act(deprecated_at ? service.restore : service.deprecate),
      },
    ]
  }
  /** A phone has no room for them in each row: a swipe uncovers them, and a finger that rests opens them. */
  const drawTools = () => (
    <span class="tavrik-notification__tools">
      {items().map(
        item =>
          item &&
          item !== 'line' && (
            <Button key={item.title} kind="quiet" size="s" icon={item.icon} label={item.title} onPress={item.onPress} />
          ),
      )}
    </span>
  )
  let row: HTMLElement | undefined
  const openMenu = () =>
    carryOut(
      scope
        .service('TavrikUiDialogService')
        .createDialog(MenuDialog, { items }, { toggleElement: row ?? null })
        .open(),
    )

  return () => {
    const notification = notification$.getValue()
    const { isRead, bookmarked_at, activityMessage, notificationType, activityType } = notification
    const change = findTextChange({
      type: notification.activityType ?? undefined,
      created_in: notification.activityCreated_in ?? undefined,
      changedData: notification.activityChangedData,
    })
    const isComment = activityType === activityTypes.TYPE.COMMENT && notificationType !== notificationTypes.REACTION
    const { listName, workspaceName, workspaceType } = notification
    const isMeeting = notificationType === notificationTypes.MEETING_STARTED && workspaceType !== 'privateChat'
    const below = isMeeting ? listName || workspaceName : isComment && activityMessage
    return (
      <article
        ref={opens}
        class={classes('tavrik-notification', !isRead && 'tavrik-notification--unread')}
        aria-current={isOpen$.getValue() ? 'true' : undefined}
      >
        {!isRead && <span class="ui-dot" role="img" aria-label={text('NOTIFICATIONS.POPUP.STATE_UNREAD')} />}
        <Avatar {...faceOfNotification(service, notification)} size="l" isDecoration />
        <div class="tavrik-notification__main">
          {drawSentence(notification, change !== undefined)}
          {below && (
            <p class="tavrik-notification__message" dir="auto">
              {below}
            </p>
          )}
          {change && <TextChange {...change} />}
        </div>
        <span
          class="tavrik-notification__when"
          {...tip(scope.service('FormatService').dateLocale(notification.created_at))}
        >
          {bookmarked_at && <Icon name="bookmark-filled" />}
          {when$.getValue()}
        </span>
        {!tavrikIsOnMobilePhone && drawTools()}
      </article>
    )
  }
})
