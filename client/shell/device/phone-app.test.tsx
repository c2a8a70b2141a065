import { expect, test, vi } from 'vitest'
import { type DeviceShell, ObservableValue, Scope } from '#client/core'
import { backgroundThemes } from '#shared/constants/data-model/backgrounds'
import { openEntrances } from './entrances'
import { makeIntentService } from './intents'
import { followLinks, openLinksOutside } from './links'
import { makeMobileService } from './mobile-service'
import { makePushNotificationService } from './push-notifications'
import { chooseBarTheme, type StatusBarContext } from './status-bar'
import { makeUpdateService } from './update-service'
import { makeVirtualDevice } from './virtual-device'

const { LIGHT, LIGHT_TRANSPARENT, MATRIX } = backgroundThemes
const android: StatusBarContext = {
  platform: 'android' as const,
  systemVersion: '14',
  hasHeight: false,
  isDarkMode: false,
  isPhone: true,
  isTablet: false,
}

test.each([
  ['a phone', MATRIX, {}, '#11201A'],
  ['a phone without a background', undefined, {}, '#f7f7f7'],
  ['a phone under a light picture', LIGHT_TRANSPARENT, {}, '#0c0c0c'],
  ['Android 5', LIGHT, { systemVersion: '5.1' }, '#0c0c0c'],
  ['a tablet', LIGHT, { isPhone: false, isTablet: true }, '#0c0c0c'],
  ['an older app on iOS in the dark', LIGHT, { platform: 'ios', isDarkMode: true }, '#0c0c0c'],
] as const)('the status bar of %s', (_case, theme, surroundings, color) =>
  expect(chooseBarTheme(theme, { ...android, ...surroundings }).color).toBe(color),
)

function openPushes(device = makeVirtualDevice()) {
  const user$ = ObservableValue<number | undefined>(undefined)
  const isSignedIn$ = new Scope('test').ComputedObservableValue(() => user$.getValue() !== undefined, {
    distinctUntilChanged: true,
  })
  const state$ = ObservableValue({ name: 'index', params: {} as Record<string, string> })
  const drawers: number[] = []
  const store = {
    registerDevice: vi.fn(async () => null),
    handlePushNotificationData: vi.fn(async (_: { activities: unknown[] }) => null),
    isOnline: () => true,
  }
  const goTo = vi.fn(async () => {})
  const service = makePushNotificationService({
    DeviceShell: device.shell,
    AuthenticationService: {
      isGuest: () => user$.getValue() === undefined,
      getCurrentUserId: () => user$.getValue(),
      isRegistered$: isSignedIn$,
      isAuthenticated$: isSignedIn$,
    },
    TavrikStore: store,
    TavrikUrlService: {
      state$,
      initialStateTransitionIsDone$: ObservableValue(true),
      getEntryState: (params: object) => ({ name: 'list.entry', params }),
    },
    TavrikRouter: { globals: {} },
    Areas: { isAllThere$: ObservableValue(true) },
    tavrikLazyLoad: {
      load: async () => ({
        TavrikNotificationDrawer: ({ notification }: { notification: { id: number } }) => {
          drawers.push(notification.id)
          return {
            close: async () => drawers.splice(drawers.indexOf(notification.id), 1),
            whenClosed: new Promise(() => {}),
          }
        },
      }),
    },
    Logger: { debug: () => {}, warn: vi.fn(), error: vi.fn() },
    globals: { appType: 'base', legacyAppType: null },
    Injector: {
      get: () => ({ newNotificationsCount$: ObservableValue(3), goToResourceStateForNotification: goTo }),
    },
  } as never)
  service.onDeviceReady()
  return { device, user$, state$, drawers, store, goTo }
}
const pushOf = (id: number, more: object = {}) => ({
  tavrikNotification: JSON.stringify({
    id,
    uuid: String(id),
    receiverId: 1,
    activityType: 0,
    listShortId: 'a',
    listEntryShortId: String(id),
    ...more,
  }),
  tavrikActivity: JSON.stringify({ id, uuid: String(id), listId: 1 }),
})

test('a phone is registered for whoever signs in, and shows what concerns them and is not in sight', async () => {
  const { device, user$, state$, drawers, store, goTo } = openPushes()
  expect(store.registerDevice).not.toHaveBeenCalled()
  user$.setValue(1)
  const phone = { deviceToken: 'virtual-device', operatingSystem: 'Android', appType: 'base' }
  await expect.poll(() => store.registerDevice.mock.calls).toEqual([[phone]])
  expect(device.seen.badge).toBe(3)

  state$.setValue({ name: 'list.entry', params: { listShortId: 'a', entryAllId: '7' } })
  for (const id of [7, 8, 9]) device.receivePush(pushOf(id))
  device.receivePush(pushOf(10, { receiverId: 2 }))
  device.receivePush({ tavrikNotification: '{"id":' })
  await expect.poll(() => drawers).toEqual([9])
  const merged = store.handlePushNotificationData.mock.calls.flatMap(([{ activities }]) => activities)
  expect(merged).toMatchObject([{ id: 7 }, { id: 8 }, { id: 9 }])

  device.pause()
  device.receivePush(pushOf(11))
  user$.setValue(undefined)
  expect([device.seen.badge, device.seen.tray]).toEqual([0, []])
  device.tapPush({ isForeground: false, data: pushOf(11) })
  expect(goTo).not.toHaveBeenCalled()
  user$.setValue(2)
  expect(store.registerDevice).toHaveBeenCalledTimes(2)
})

test('an update is installed when the app starts, and only fetched when it comes back', async () => {
  const steps: string[] = []
  const step = (name: string) => async () => void steps.push(name)
  const { shell } = makeVirtualDevice('ios')
  const liveUpdate = { isReadyToInstall: async () => true, fetch: step('fetch'), install: step('install') }
  const open = (changes: object) =>
    makeUpdateService({
      DeviceShell: { ...shell, hideSplashScreen: step('show'), ...changes } as unknown as DeviceShell,
      TavrikStore: { terminateIndexedDB: step('close') },
      BackgroundsService: { activeBackground$: ObservableValue({}) },
    } as never)
  await open({ liveUpdate }).onDeviceReady()
  await open({ liveUpdate }).updateOnResume()
  await open({ liveUpdate: { ...liveUpdate, isReadyToInstall: async () => false } }).updateOnResume()
  await open({}).onDeviceReady()
  expect(steps).toEqual(['close', 'install', 'show', 'fetch', 'show'])
})

test('a provider signs in over the app, and answers to the app’s own address', async () => {
  const openTab = vi.fn()
  const service = makeMobileService({
    DeviceShell: { browser: { openTab, hasTabs: async () => true } },
    TavrikGlobalEventService: { focusedElement$: ObservableValue(null) },
    globals: { appType: 'base' },
  } as never)
  await service.onDeviceReady()
  for (const nextState of [undefined, '/inbox'])
    service.authenticateThirdParty({ url: 'https://a.example/google', query: { language: 'de' }, nextState })
  const asked = openTab.mock.calls.map(([url]) => Object.fromEntries(new URL(url).searchParams))
  expect(asked).toEqual([
    { language: 'de', redirectUrl: 'tavrik-base:///login' },
    { language: 'de', redirectUrl: 'tavrik-base:///login?nextState=%2Finbox' },
  ])
})

test('links lead into the app, and out of it', async () => {
  const device = makeVirtualDevice()
  const url = vi.fn()
  const closeBrowserTab = vi.fn()
  const openWindow = globalThis.open
  followLinks({
    DeviceShell: device.shell,
    TavrikRouter: { urlService: { url } },
    TavrikMobileService: { closeBrowserTab },
  } as never)
  for (const address of ['tavrik-base:///login?code=a%20b', 'tavrik-baseshare://x', 'nothing at all'])
    device.openUrl(address)
  device.openLink({ path: 'e/a/b', params: {}, hash: 'c' })
  expect([url.mock.calls, closeBrowserTab.mock.calls.length]).toEqual([[['/login?code=a%20b'], ['/e/a/b#c']], 4])

  const openOutside = vi.fn()
  const scope = new Scope('test')
  const confirm = vi.fn(({ text }) => (text === 'maps://berth' ? Promise.resolve() : Promise.reject()))
  const shell = { ...device.shell, browser: { openOutside } }
  openLinksOutside(scope, { DeviceShell: shell, TavrikConfirmService: { confirm } } as never)
  expect(open('https://example.org', '_system')).toBe(true)
  globalThis.open = openWindow
  const link = document.body.appendChild(document.createElement('a'))
  // What starts another program is shown first.
  const addresses = ['https://example.org/b', 'mailto:anja@example.org', 'ms-msdt:/id PCWDiagnostic', 'maps://berth']
  for (const href of addresses) Object.assign(link, { href }).click()
  await expect.poll(() => openOutside.mock.calls.length).toBe(4)
  link.remove()
  scope.end()
  expect(openOutside.mock.calls.flat()).toEqual([
    'https://example.org',
    'https://example.org/b',
    'mailto:anja@example.org',
    'maps://berth',
  ])
  expect(confirm).toHaveBeenCalledTimes(2)
})

test.each(['android', 'ios'] as const)('on %s a shortcut and a share wait for the sign-in', async platform => {
  const device = makeVirtualDevice(platform)
  const isRegistered$ = ObservableValue(false)
  const openSearchDialog = vi.fn()
  /** What each handler gets. A handler has one dialog. */
  const shares: object[][] = []
  function makeHandler() {
    const taken: object[] = []
    shares.push(taken)
    return ({ items }: { items: object[] }) => void taken.push(...items)
  }
  device.shareInto([{ text: 'Milk' }])
  openEntrances({
    DeviceShell: device.shell,
    TavrikMobileIntentService: makeIntentService({ DeviceShell: device.shell }),
    TavrikLanguageService: { isReady: async () => {} },
    AuthenticationService: { isRegistered$ },
    GlobalShortcutsService: { isSearchSupported: true, openSearchDialog },
    Areas: { isAllThere$: ObservableValue(true) },
    appConfig: { getInContext: makeHandler },
  } as never)
  await expect.poll(() => device.seen.shortcuts).toMatchObject([{ id: 'GLOBAL_SEARCH' }])
  device.pressShortcut('GLOBAL_SEARCH')
  device.pressShortcut('ELSE')
  expect([openSearchDialog.mock.calls.length, shares]).toEqual([0, []])
  isRegistered$.setValue(true)
  isRegistered$.setValue(false)
  isRegistered$.setValue(true)
  device.shareInto([{ text: 'Bread' }])
  expect([openSearchDialog.mock.calls.length, shares]).toEqual([1, [[{ text: 'Milk' }, { text: 'Bread' }]]])
})
