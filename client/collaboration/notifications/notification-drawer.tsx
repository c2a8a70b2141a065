/**
 * `TavrikNotificationDrawer`: shows one notification over the page for a few seconds. The phone app uses it for what
 * arrives while it is in front.
 */
import './notification-drawer.css'

import { carryOut, component, mount, type Needs, ObservableValue, peek, text } from '#client/core'
import { Avatar, Button, classes } from '#client/ui'
import type { Notification } from '#contract/notifications'
import { faceOfNotification } from './notification-face'

/** In milliseconds. */
const timeShown = 5000
const maxTransitionMs = 500

export interface NotificationDrawer {
  readonly notification: Notification
  readonly whenOpened: Promise<void>
  readonly whenClosed: Promise<void>
  close(how?: { animate?: boolean }): Promise<void>
}
export type OpenNotificationDrawer = (data: { notification: Notification }) => NotificationDrawer

declare module '#client/core' {
  interface Services {
    TavrikNotificationDrawer: OpenNotificationDrawer
  }
}

export const makeNotificationDrawer =
  ({ PageScope }: Needs<'PageScope'>): OpenNotificationDrawer =>
  ({ notification }) => {
    const scope = PageScope.child('notification drawer')
    const isVisible$ = ObservableValue(false)
    const place = document.body.appendChild(document.createElement('div'))
    scope.own(() => place.remove())
    const moved = () =>
      new Promise<void>(resolve => {
        const drawer = place.querySelector('.tavrik-notification-drawer')
        drawer?.addEventListener('transitionend', ({ target }) => target === drawer && resolve())
        setTimeout(resolve, maxTransitionMs)
      })
    let tellClosed = () => {}
    const whenClosed = new Promise<void>(resolve => {
      tellClosed = resolve
    })
    let isClosing = false

    const drawer: NotificationDrawer = {
      notification,
      whenClosed,
      whenOpened: new Promise(resolve => {
        requestAnimationFrame(() => {
          if (!isClosing) isVisible$.setValue(true)
          void moved().then(resolve)
        })
      }),
      async close({ animate = true } = {}) {
        if (isClosing) {
          console.warn('ChatNotificationDrawer.close: Was already closed.')
          return whenClosed
        }
        isClosing = true
        if (animate) {
          isVisible$.setValue(false)
          await moved()
        }
        scope.end()
        tellClosed()
        return whenClosed
      },
    }
    scope.after(timeShown, () => void (isClosing || drawer.close()))
    mount(scope, place, <Drawer controller={drawer} isVisible$={isVisible$} />)
    return drawer
  }

interface DrawerProps {
  controller: NotificationDrawer
  isVisible$: ObservableValue<boolean>
}

const Drawer = component<DrawerProps>('tavrikNotificationDrawer', ({ controller$, isVisible$ }, scope) => {
  const service = scope.service('NotificationService')
  const { notification, close } = peek(controller$)
  const { title, message } = service.formatNotification(notification)
  const open = () => {
    carryOut(service.goToResourceStateForNotification(notification))
    void close()
  }
  return () => (
    <div
      class={classes('tavrik-notification-drawer', isVisible$.getValue() && 'tavrik-notification-drawer--visible')}
      role="status"
    >
      <button type="button" class="tavrik-notification-drawer__words" onClick={open}>
        <Avatar {...faceOfNotification(service, notification)} size="l" isDecoration />
        <span>
          {title && <b dir="auto">{title}</b>}
          <span class="tavrik-notification__message" dir="auto">
            {message}
          </span>
        </span>
      </button>
      <Button kind="quiet" icon="x" label={text('NOTIFICATIONS.CLOSE')} onPress={() => void close()} />
    </div>
  )
})
