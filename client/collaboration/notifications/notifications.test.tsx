import { expect, test } from 'vitest'
import type { Notification } from '#contract/notifications'
import { notificationTriggers } from '#shared/constants/data-model/notifications'
import type { SettingsChange } from '#shared/settings/chat-settings'
import { getUserSettingsForAppWithDefaults } from '#shared/settings/settings'
import { openTestPage } from '../../testing'
import { NotificationTriggerDetailsDialog } from '../settings/notification-trigger-details.dialog'

const comment: Notification = {
  id: 7,
  uuid: 'seven',
  shortId: 'seven',
  notificationType: 'subscription',
  receiverId: 1,
  appTypes: ['base'],
  isNew: true,
  isRead: false,
  isMuted: false,
  senderId: 4,
  senderDisplayname: 'Ann',
  activityType: 0,
  activityCreated_in: 2,
  activityMessage: '<b>Look</b>',
  listId: 1,
  listShortId: 'list-1',
  listEntryId: 3,
  listEntryShortId: 'three',
  listEntryDisplayString: 'Poster',
}

async function openWith(comments: object) {
  const { notificationSettings } = getUserSettingsForAppWithDefaults({ appType: 'base', userSettings: {} })
  const settings = { notificationSettings: { ...notificationSettings, comments } }
  const page = await openTestPage({
    user: { settings: settings as never },
    more(step) {
      step.set('NOTIFICATIONS', {}, { 7: comment })
      step.set('MINIMAL_NEW_NOTIFICATIONS', {}, [comment as never])
    },
  })
  const service = page.application.get('NotificationService')
  const bus = page.application.get('ApplicationEventBus')
  await expect.poll(() => service.getNewNotificationsCount()).toBe(1)
  const toasts = () => page.application.get('ToastService').toasts$.getValue()
  const push = (given: Partial<Notification> = {}) =>
    bus.emit('tavrik-received-new-notifications', [{ ...comment, ...given }])
  return { ...page, service, toasts, push }
}

test('a comment is told by a toast where the user wants one, once, until it is read anywhere', async () => {
  const { push, toasts, service } = await openWith({ toast: true })
  await expect
    .poll(() => {
      push()
      return toasts()
    })
    .toMatchObject([{ title: 'Ann (Poster)', message: '<b>Look</b>' }])
  expect(toasts()).toHaveLength(1)
  await service.markAsRead({ notificationId: 7 })
  await expect.poll(toasts).toEqual([])
  expect(service.newNotificationsCountPerList$.getValue()).toEqual({})
})

test('messages of others are heard, together as one, unless their chat is muted', async () => {
  const { push, toasts, application } = await openWith({ toast: true })
  const sounds = application.get('SoundService')
  let count = 0
  sounds.isSoundEnabled = () => true
  sounds.playMessageReceivedSound = async () => void count++
  const whenSilent = () => navigator.locks.request('tavrik-message-sound', () => {})
  await whenSilent()
  await expect
    .poll(() => {
      push()
      return toasts()
    })
    .toHaveLength(1)
  await expect.poll(() => count).toBe(1)

  await whenSilent()
  push({ isMuted: true })
  push({ senderId: application.get('AuthenticationService').getCurrentUserId() })
  await whenSilent()
  expect(count).toBe(1)
  push()
  await expect.poll(() => count).toBe(2)
})

test('reading names the last one that is known: what comes while it waits for a connection stays new', async () => {
  const { service, store } = await openWith({})
  const sent: object[] = []
  store.dispatch = (async ({ payload }: { payload: object }) => void sent.push(payload)) as never
  await service.markNewAsRead({ listId: 1, listEntryId: 3 })
  await service.markNewAsRead({ listId: 2 })
  await service.onListOpened({ id: undefined as never })
  expect(sent).toMatchObject([{ where: { listId: 1, listEntryId: 3, lastNotificationId: 7 } }])
})

test('on a phone it slides over the page for a moment, and leads to its entry', async () => {
  const { application } = await openWith({ toast: false })
  await application.get('tavrikLazyLoad').load('tavrik.notification.drawer')
  const open = application.get('TavrikNotificationDrawer')
  const opened: unknown[] = []
  application.get('appConfig').getInContext = (() => (notification: object) => {
    opened.push(notification)
    return Promise.resolve()
  }) as never
  const find = () => document.querySelector<HTMLElement>('.tavrik-notification-drawer')
  const first = open({ notification: comment })
  await expect.poll(() => find()?.textContent).toContain('<b>Look</b>')
  await first.close({ animate: false })
  expect(find()).toBe(null)

  const second = open({ notification: comment })
  await expect.poll(() => find()?.querySelector('button')).toBeTruthy()
  find()?.querySelector('button')?.click()
  await second.whenClosed
  expect(opened).toEqual([comment])
})

test('ways that are switched before the first is stored are all kept', async () => {
  const ways = { email: false, toast: true, notification: true, desktopNotification: false, pushNotification: true }
  const { application } = await openWith(ways)
  const sent: SettingsChange[] = []
  application.get('AuthenticationService').updateUserSettings = async change => {
    sent.push(change)
    return null
  }
  const dialog = application
    .get('TavrikUiDialogService')
    .createDialog(NotificationTriggerDetailsDialog, { trigger: notificationTriggers.COMMENTS }, { mode: 'modal' })
  const closed = dialog.open().catch(() => {})
  const switches = () => [...document.querySelectorAll<HTMLElement>('[role=dialog] [role=switch]')]
  await expect.poll(() => switches().length).toBe(5)
  for (const each of switches()) each.click()
  expect(sent.at(-1)?.notificationSettings?.comments).toEqual({
    email: true,
    toast: false,
    notification: false,
    desktopNotification: true,
    pushNotification: false,
  })
  await dialog.cancel()
  await closed
})
