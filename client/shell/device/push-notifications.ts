/**
 * `TavrikMobilePushNotificationService`: registers this phone for whoever is signed in, and takes what the server sends to
 * it. What somebody taps opens once the page can show it, also when the tap has started the app.
 */
import { type Needs, ObservableValue, peek, Scope } from '#client/core'
import type { Notification } from '#contract/notifications'
import { activityTypes } from '#shared/constants/data-model/activities'
import type { PushConnection, PushNotification } from './device-shell'
import { type PushPayload, readPayload } from './push-payload'

export interface TavrikMobilePushNotificationService {
  isSupported(): boolean
  isEnabled(): Promise<boolean>
  /** Null until the system has given this phone its token. */
  getDevice(): { deviceToken: string; operatingSystem: string } | null
  onDeviceReady(): void
}
declare module '#client/core' {
  interface Services {
    TavrikMobilePushNotificationService: TavrikMobilePushNotificationService
  }
}

const { COMMENT, MEETING } = activityTypes.TYPE
const placeParameters = ['listShortId', 'entryAllId', 'workspaceShortId'] as const

export const pushNeeds = [
  'DeviceShell',
  'AuthenticationService',
  'TavrikStore',
  'TavrikUrlService',
  'TavrikRouter',
  'Areas',
  'tavrikLazyLoad',
  'Logger',
  'globals',
  'Injector',
] as const

export function makePushNotificationService(
  needed: Needs<(typeof pushNeeds)[number]>,
): TavrikMobilePushNotificationService {
  const { DeviceShell: shell, AuthenticationService, TavrikStore, TavrikUrlService, Areas, Logger, globals } = needed
  const scope = new Scope('TavrikMobilePushNotificationService')
  let [deviceToken, hasBegun] = ['', false]
  let connection: { push: PushConnection; life: Scope } | undefined
  let drawer: { close(how: { animate: boolean }): Promise<void> } | undefined

  const notifications = () => needed.Injector.get('NotificationService')
  const getDevice = () => (shell && deviceToken ? { deviceToken, operatingSystem: shell.platformName } : null)

  async function register(): Promise<void> {
    const registered = getDevice()
    if (!registered || AuthenticationService.isGuest()) return
    await TavrikStore.registerDevice({ ...registered, appType: globals.legacyAppType ?? globals.appType })
  }
  const registerQuietly = () => void register().catch(error => Logger.warn('This phone could not be registered', error))

  const take = (payloads: readonly PushPayload[]) =>
    TavrikStore.handlePushNotificationData({
      notifications: payloads.flatMap(({ notification }) => notification ?? []),
      activities: payloads.flatMap(({ activity }) => activity ?? []),
    }).catch(error => Logger.warn('What a push told could not be kept', error))

  /** Of somebody who was signed in here before. */
  const isForOther = ({ notification }: PushPayload) =>
    notification?.receiverId !== undefined && notification.receiverId !== AuthenticationService.getCurrentUserId()

  async function readTray(push: PushConnection): Promise<void> {
    const payloads = ((await push.getTray?.()) ?? []).map(readPayload).filter(payload => !isForOther(payload))
    if (payloads.length) await take(payloads)
    if (shell?.platform === 'ios') return
    await push.clearTray()
    await push.setBadge(peek(notifications().newNotificationsCount$))
  }

  function findTarget({ listShortId, listEntryShortId, workspaceShortId }: Notification) {
    if (listShortId && listEntryShortId)
      return TavrikUrlService.getEntryState({ listShortId, entryAllId: listEntryShortId })
    if (listShortId) return TavrikUrlService.getListState({ listShortId })
    return workspaceShortId ? TavrikUrlService.getWorkspaceState({ workspaceShortId }) : undefined
  }
  async function showDrawer(notification: Notification): Promise<void> {
    const target = findTarget(notification)
    if (!target || !([COMMENT, MEETING] as unknown[]).includes(notification.activityType)) return
    const { name, params } = peek(TavrikUrlService.state$)
    const isSame = (key: string) => !params[key] || params[key] === Reflect.get(target.params ?? {}, key)
    if (name === target.name && placeParameters.every(isSame)) return
    const { TavrikNotificationDrawer } = await needed.tavrikLazyLoad.load('tavrik.notification.drawer', [
      'TavrikNotificationDrawer',
    ])
    void drawer?.close({ animate: false })
    const opened = TavrikNotificationDrawer({ notification })
    drawer = opened
    void opened.whenClosed.then(() => {
      if (drawer === opened) drawer = undefined
    })
  }

  /** Whatever the router is about would else take the place of what was tapped. */
  async function whenRouterRests(): Promise<void> {
    await new Promise(resolve => ObservableValue.when(TavrikUrlService.initialStateTransitionIsDone$, resolve))
    const { globals: current } = needed.TavrikRouter
    while (current.transition) await Promise.allSettled([current.transition.promise])
  }
  async function open(notification: Notification): Promise<void> {
    Logger.debug('Wait for current state transition (if there is any).')
    await whenRouterRests()
    Logger.debug('No more active state transition, opening notification now.')
    try {
      await notifications().goToResourceStateForNotification(notification)
      Logger.debug('goToResourceStateForNotification succeeded', notification.id)
    } catch (error) {
      Logger.error('goToResourceStateForNotification failed', error)
    }
  }
  async function receive(push: PushNotification): Promise<void> {
    const payload = readPayload(push)
    const { notification, activity } = payload
    Logger.debug('Got push notification:', push.isForeground, notification?.id, activity?.id)
    if (AuthenticationService.isGuest() || isForOther(payload)) return
    if (notification) await (push.isForeground ? showDrawer : open)(notification)
    await take([payload])
  }

  /** Runs with each sign-in. The phone is asked once. */
  function begin(): void {
    if (connection) registerQuietly()
    if (connection || !shell?.push) return
    const isAndroid = shell.platform === 'android'
    const push = shell.push.open(
      isAndroid ? { sound: true, icon: 'ic_notification' } : { sound: true, alert: true, badge: true },
    )
    const life = scope.child('connection')
    connection = { push, life }
    const readQuietly = () => void readTray(push).catch(error => Logger.warn('The tray could not be read', error))
    life.own(
      push.onToken(token => {
        deviceToken = token
        registerQuietly()
      }),
    )
    life.own(push.onNotification(notification => void receive(notification).catch(Logger.error)))
    life.own(shell.onResume(readQuietly))
    readQuietly()
    life.own(notifications().newNotificationsCount$.stream(count => void push.setBadge(count).catch(() => {})))
  }

  /** Nothing of the one before stays to be read. A server that did not hear of the sign-out would go on sending. */
  async function end({ push, life }: NonNullable<typeof connection>): Promise<void> {
    void push.setBadge(0).catch(() => {})
    void push.clearTray().catch(() => {})
    if (TavrikStore.isOnline() || !push.close) return
    life.end()
    connection = undefined
    deviceToken = ''
    await push.close()
  }

  return {
    isSupported: () => shell?.push !== undefined,
    async isEnabled() {
      if (!shell?.push) throw new Error('The push plugin is not installed')
      return shell.push.isEnabled()
    },
    getDevice,
    onDeviceReady() {
      if (hasBegun) return
      hasBegun = true
      // What counts and opens notifications comes with the areas.
      const canBegin$ = scope.DistinctObservableValue(
        () => Areas.isAllThere$.getValue() && AuthenticationService.isRegistered$.getValue(),
      )
      canBegin$.stream(canBegin => canBegin && begin())
      AuthenticationService.isAuthenticated$.onChange(isSignedIn => {
        if (!isSignedIn && connection) end(connection).catch(error => Logger.warn('Pushes could not be ended', error))
      })
    },
  }
}
