/**
 * A phone that exists in memory. The phone app's build runs with it in a browser, where it lies on the page as
 * `tavrikVirtualDevice`; tests do with it what people do: `device.pressBack()`, `device.receivePush(…)`.
 */
import { type DeviceShell, ObservableValue, TavrikChangeCallbackMixin } from '#client/core'
import type {
  ConferenceOptions,
  DeviceIntent,
  DeviceLink,
  DeviceShortcut,
  PushNotification,
  SharedItem,
} from './device-shell'
import { makeMemoryFiles } from './memory-files'

declare global {
  var tavrikVirtualDevice: VirtualDevice | undefined
}

export type VirtualDevice = ReturnType<typeof makeVirtualDevice>

export function makeVirtualDevice(platform: DeviceShell['platform'] = 'android') {
  const isPaused$ = ObservableValue(false)
  const resumed = TavrikChangeCallbackMixin()
  const keyboardShows = TavrikChangeCallbackMixin()
  const keyboardHid = TavrikChangeCallbackMixin()
  const backPressed = TavrikChangeCallbackMixin<Event>()
  const openedUrl = TavrikChangeCallbackMixin<string>()
  const shortcutPressed = TavrikChangeCallbackMixin<string>()
  const gotToken = TavrikChangeCallbackMixin<string>()
  const openedLink = TavrikChangeCallbackMixin<DeviceLink>()
  const gotPush = makeMailbox<PushNotification>()
  const gotIntent = makeMailbox<DeviceIntent>()
  const gotShare = makeMailbox<{ items: readonly SharedItem[] }>()
  // The page replaces its own by one that leads out of the app.
  const { open } = globalThis
  const openWindow = (url: string, ...features: string[]) => void open.call(globalThis, url, '_blank', ...features)

  /** What somebody sees who looks at the phone. */
  const seen = {
    isOpen: true,
    badge: 0,
    tray: [] as PushNotification[],
    shortcuts: [] as readonly DeviceShortcut[],
    statusBar: { text: 'dark', color: '', isOverPage: false },
    keyboard: 'light',
    isAwake: false,
    shared: [] as object[],
    cookies: new Map<string, string>(),
    hasSplashScreen: true,
    webView: '',
    /** What was opened in the system's browser. */
    outside: [] as string[],
    conference: undefined as ConferenceOptions | undefined,
  }
  let tellConference = (_type: string): void => {}
  const see = (changes: Partial<typeof seen>) => void Object.assign(seen, changes)

  const shell: DeviceShell = {
    platform,
    platformName: platform === 'ios' ? 'iOS' : 'Android',
    systemVersion: platform === 'ios' ? '17.4' : '14',
    appVersion: '6.0.0',
    ready: Promise.resolve(),
    isPaused$: isPaused$.readOnly(),
    onResume: resumed.onChange,
    onBackButton: backPressed.onChange,
    exitApp: () => see({ isOpen: false }),
    hideSplashScreen: () => see({ hasSplashScreen: false }),
    setWebViewColor: color => see({ webView: color }),
    keyboard: {
      onBeforeShow: keyboardShows.onChange,
      onAfterHide: keyboardHid.onChange,
      setStyle: style => see({ keyboard: style }),
    },
    statusBar: {
      getHeight: async () => 24,
      setOverlay: isOverPage => see({ statusBar: { ...seen.statusBar, isOverPage } }),
      show: () => {},
      setTextStyle: text => see({ statusBar: { ...seen.statusBar, text } }),
      setColor: color => see({ statusBar: { ...seen.statusBar, color } }),
    },
    browser: {
      hasTabs: async () => true,
      openTab: async url => openWindow(url),
      closeTab: () => {},
      openOutside(url) {
        seen.outside.push(url)
        openWindow(url, 'noopener')
      },
    },
    links: { onOpenUrl: openedUrl.onChange, onUniversalLink: openedLink.onChange },
    push: {
      isEnabled: async () => true,
      open: () => {
        queueMicrotask(() => gotToken.triggerChange('virtual-device'))
        return {
          onToken: gotToken.onChange,
          onNotification: gotPush.onArrival,
          getTray: async () => [...seen.tray],
          clearTray: async () => see({ tray: [] }),
          setBadge: async count => see({ badge: count }),
        }
      },
    },
    files: makeMemoryFiles(),
    shortcuts: {
      isSupported: async () => true,
      set: async shortcuts => see({ shortcuts }),
      ...(platform === 'ios' && { onPress: shortcutPressed.onChange }),
    },
    ...(platform === 'android' ? { intents: { onIntent: gotIntent.onArrival } } : { onShare: gotShare.onArrival }),
    meetings: {
      async start(options, onEvent) {
        see({ conference: options })
        tellConference = onEvent
      },
      end: async () => see({ conference: undefined }),
    },
    cookies: {
      set: async ({ name, value }) => void seen.cookies.set(name, value),
      clear: async () => seen.cookies.clear(),
    },
    power: { keepAwake: async () => see({ isAwake: true }), allowSleep: async () => see({ isAwake: false }) },
    share: async options => void seen.shared.push(options),
  }

  return {
    shell,
    seen,
    pause: () => isPaused$.setValue(true),
    resume() {
      isPaused$.setValue(false)
      resumed.triggerChange()
    },
    pressBack: () => backPressed.triggerChange(new Event('backbutton', { cancelable: true })),
    pressShortcut(id: string) {
      if (platform === 'ios') shortcutPressed.triggerChange(id)
      else gotIntent.deliver({ extras: { 'tavrik.extra.TAVRIK_SHORTCUT_ID': id } })
    },
    /** As another app does. */
    shareInto(items: readonly SharedItem[]) {
      if (platform === 'ios') gotShare.deliver({ items })
      else gotIntent.deliver({ extras: {}, items })
    },
    leaveConference() {
      see({ conference: undefined })
      tellConference('CONFERENCE_TERMINATED')
    },
    openUrl: openedUrl.triggerChange,
    openLink: openedLink.triggerChange,
    showKeyboard: () => keyboardShows.triggerChange(),
    hideKeyboard: () => keyboardHid.triggerChange(),
    /** In the background it waits in the tray until somebody taps it. */
    receivePush(data: PushNotification['data']) {
      const notification = { isForeground: !isPaused$.getValue(), data }
      if (notification.isForeground) gotPush.deliver(notification)
      else seen.tray.push(notification)
    },
    tapPush(notification: PushNotification) {
      seen.tray = seen.tray.filter(other => other !== notification)
      gotPush.deliver(notification)
    },
  }
}

/** What comes while the page still starts waits for its first listener. */
function makeMailbox<Item>() {
  const arrivals = TavrikChangeCallbackMixin<Item>()
  let waiting: Item[] | undefined = []
  return {
    deliver: (item: Item) => void (waiting ? waiting.push(item) : arrivals.triggerChange(item)),
    onArrival(listener: (item: Item) => void) {
      const stop = arrivals.onChange(listener)
      const missed = waiting ?? []
      waiting = undefined
      queueMicrotask(() => missed.forEach(arrivals.triggerChange))
      return stop
    },
  }
}
