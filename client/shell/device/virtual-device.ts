/**
 * A phone that exists in memory. The phone app's build runs with it in a browser, where it lies on the page as
 * `tavrikVirtualDevice`; tests do with it what people do: `device.pressBack()`, `device.receivePush(…)`.
 */
import { type DeviceShell, ObservableValue, TavrikChangeCallbackMixin } from '#client/core'
import type { DeviceLink, DeviceShortcut, PushNotification } from './device-shell'
import { makeMemoryFiles } from './memory-files'

declare global {
  var tavrikVirtualDevice: VirtualDevice | undefined
}

export type VirtualDevice = ReturnType<typeof makeVirtualDevice>

export function makeVirtualDevice(platform: DeviceShell['platform'] = 'android') {
  const isPaused$ = ObservableValue(false)
  const [resumed, keyboardShows, keyboardHid] = [
    TavrikChangeCallbackMixin(),
    TavrikChangeCallbackMixin(),
    TavrikChangeCallbackMixin(),
  ]
  const backPressed = TavrikChangeCallbackMixin<Event>()
  const [openedUrl, shortcutPressed, gotToken] = [
    TavrikChangeCallbackMixin<string>(),
    TavrikChangeCallbackMixin<string>(),
    TavrikChangeCallbackMixin<string>(),
  ]
  const openedLink = TavrikChangeCallbackMixin<DeviceLink>()
  const gotPush = TavrikChangeCallbackMixin<PushNotification>()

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
  }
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
      openTab: async url => void open(url, '_blank'),
      closeTab: () => {},
      openOutside: url => void open(url, '_blank'),
    },
    links: { onOpenUrl: openedUrl.onChange, onUniversalLink: openedLink.onChange },
    push: {
      isEnabled: async () => true,
      open: () => {
        queueMicrotask(() => gotToken.triggerChange('virtual-device'))
        return {
          onToken: gotToken.onChange,
          onNotification: gotPush.onChange,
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
      onPress: shortcutPressed.onChange,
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
    pressShortcut: shortcutPressed.triggerChange,
    openUrl: openedUrl.triggerChange,
    openLink: openedLink.triggerChange,
    showKeyboard: () => keyboardShows.triggerChange(),
    hideKeyboard: () => keyboardHid.triggerChange(),
    /** In the background it waits in the tray until somebody taps it. */
    receivePush(data: PushNotification['data']) {
      const notification = { isForeground: !isPaused$.getValue(), data }
      if (notification.isForeground) gotPush.triggerChange(notification)
      else seen.tray.push(notification)
    },
    tapPush(notification: PushNotification) {
      seen.tray = seen.tray.filter(other => other !== notification)
      gotPush.triggerChange(notification)
    },
  }
}
