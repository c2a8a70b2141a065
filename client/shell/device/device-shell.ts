/**
 * The phone app around the page: its lifecycle, and what the device can do beyond a browser.
 * A group that a phone, its system or an older app lacks is missing: ask for it first, then take the way without it.
 * The app offers one on the page as `tavrikDeviceShell`, before the page's own scripts run.
 */
import type { Stop } from '#client/core'

declare module '#client/core' {
  interface DeviceShell {
    /** The same as the server and push services spell it. */
    readonly platformName: 'Android' | 'iOS'
    readonly systemVersion: string
    /** Of the app, which can be older than the page in it. */
    readonly appVersion?: string
    /** Nothing else may be asked before. */
    readonly ready: Promise<void>
    /** The app came back to the front. */
    onResume(listener: () => void): Stop
    hideSplashScreen?(): void
    /** The colour behind the page, as hex text. */
    setWebViewColor?(color: string): void

    readonly keyboard?: DeviceKeyboard
    readonly statusBar?: DeviceStatusBar
    readonly browser?: DeviceBrowser
    readonly links?: DeviceLinks
    readonly push?: DevicePush
    readonly liveUpdate?: DeviceLiveUpdate
    readonly files?: DeviceFiles
    readonly media?: DeviceMedia
    readonly audio?: DeviceAudio
    readonly shortcuts?: DeviceShortcuts
    readonly cookies?: DeviceCookies
    readonly intents?: DeviceIntents
    readonly meetings?: DeviceMeetings
    readonly power?: { keepAwake(): Promise<void>; allowSleep(): Promise<void> }
    /** The short tick when a choice moves on. */
    readonly haptics?: { selection(): Promise<void> }
    /** Another app hands something over on iOS. On Android an intent brings it. */
    onShare?(listener: (shared: { items: readonly SharedItem[] }) => void): Stop
    /** Opens the system's own sheet. */
    share?(options: { subject?: string; message?: string; files?: readonly string[] }): Promise<void>
  }
}

declare global {
  var tavrikDeviceShell: import('#client/core').DeviceShell | undefined
}

export interface DeviceKeyboard {
  onBeforeShow(listener: () => void): Stop
  onAfterHide(listener: () => void): Stop
  hideFormAccessoryBar?(): void
  setStyle?(style: 'dark' | 'light'): void
}

export interface DeviceStatusBar {
  /** In pixels; missing where the page can't lie under the bar. */
  getHeight?(): Promise<number>
  setOverlay(isOverPage: boolean): void
  show(): void
  setTextStyle(style: 'dark' | 'light'): void
  setColor(color: string): void
}

export interface DeviceBrowser {
  /** Whether pages can open over the app. */
  hasTabs(): Promise<boolean>
  openTab(url: string): Promise<void>
  closeTab(): void
  /** Leaves the app for the system's browser. */
  openOutside(url: string): void
}

export interface DeviceLink {
  path?: string
  params: Readonly<Record<string, string>>
  hash?: string
}
export interface DeviceLinks {
  /** An address of the app's own scheme, whole. */
  onOpenUrl(listener: (url: string) => void): Stop
  /** A web address that the system gave to the app. */
  onUniversalLink(listener: (link: DeviceLink) => void): Stop
}

export interface PushNotification {
  /** It came while the app was in front; else somebody tapped it. */
  isForeground: boolean
  /** What the server sent along. */
  data: Readonly<Record<string, unknown>>
}
export interface DevicePush {
  isEnabled(): Promise<boolean>
  open(options: { sound: boolean; alert?: boolean; badge?: boolean; icon?: string }): PushConnection
}
export interface PushConnection {
  onToken(listener: (deviceToken: string) => void): Stop
  onNotification(listener: (notification: PushNotification) => void): Stop
  /** What waits in the system's tray. */
  getTray?(): Promise<PushNotification[]>
  clearTray(): Promise<void>
  setBadge(count: number): Promise<void>
  /** This phone gets nothing any more, until it is opened again. */
  close?(): Promise<void>
}

export interface LiveUpdateEvents {
  updateIsReadyToInstall: []
  updateLoadFailed: [error: unknown]
  updateInstallFailed: [error: unknown]
}
export interface DeviceLiveUpdate {
  isReadyToInstall(): Promise<boolean>
  fetch(): Promise<void>
  install(): Promise<void>
  getVersionInfo(): Promise<Readonly<Record<string, string>>>
  on<Name extends keyof LiveUpdateEvents>(name: Name, listener: (...given: LiveUpdateEvents[Name]) => void): Stop
}

/** Files lie under addresses that only the device knows. What is not there rejects with NOT_FOUND. */
export interface DeviceFiles {
  readonly folders: {
    cache: string
    externalCache?: string
    documents?: string
    externalData?: string
    temporary: string
  }
  find(address: string): Promise<DeviceEntry>
  open?(address: string, mimetype: string): Promise<void>
  choose?(accept: string): Promise<{ address: string; name: string; mimetype: string } | undefined>
  print?(content: { base64: string; jobName: string }): Promise<void>
}
export interface DeviceEntry {
  readonly address: string
  readonly isFile: boolean
  getFile(): Promise<File>
  /** A folder inside this one. */
  folder(name: string, options?: { create?: boolean }): Promise<DeviceEntry>
  /** A file inside this one; `exclusive` refuses one that is there. */
  file(name: string, options?: { create?: boolean; exclusive?: boolean }): Promise<DeviceEntry>
  write(content: Blob): Promise<void>
  remove(): Promise<void>
}

export interface DeviceMedia {
  takePicture(options: { source: 'camera' | 'library'; onlyImages: boolean; quality: number }): Promise<string>
  captureVideo?(options: {
    limit: number
  }): Promise<{ address: string; name: string; mimetype: string; size: number }[]>
}

export interface DeviceAudio {
  preload(id: string, path: string): Promise<void>
  play(id: string): Promise<void>
  unload(id: string): Promise<void>
  /** Records into a new file until `stop`, which settles when it is written. */
  record?(address: string): Promise<{ stop(): Promise<void> }>
}

export interface DeviceShortcut {
  id: string
  title: string
  icon: 'ADD' | 'SEARCH'
}
/** Entries of the menu that opens at the app's icon. */
export interface DeviceShortcuts {
  isSupported(): Promise<boolean>
  set(shortcuts: readonly DeviceShortcut[]): Promise<void>
  /** On iOS. On Android an intent tells of it. */
  onPress?(listener: (id: string) => void): Stop
}

/** A text, or a file with its address on the device. */
export interface SharedItem {
  text?: string
  uri?: string
  name?: string
  type?: string
}
/** By which Android starts an app, or says something to one that runs. */
export interface DeviceIntent {
  readonly extras: Readonly<Record<string, unknown>>
  /** What another app hands over. */
  readonly items?: readonly SharedItem[]
}
export interface DeviceIntents {
  /** The one that has started the app comes first. */
  onIntent(listener: (intent: DeviceIntent) => void): Stop
}

export interface ConferenceOptions {
  serverURL: string
  room: string
  token: string | undefined
  subject: string
  audioMuted: boolean
  videoMuted: boolean
  audioOnly: boolean
  welcomePageEnabled: boolean
  flags: Readonly<Record<string, boolean>>
}
/** Video meetings on a screen of the app's own. */
export interface DeviceMeetings {
  start(options: ConferenceOptions, onEvent: (type: string) => void): Promise<void>
  end(): Promise<void>
}

export interface DeviceCookies {
  set(cookie: {
    url: string
    name: string
    value: string
    domain: string
    secure: boolean
    sameSite: 'None' | 'Lax' | 'Strict'
  }): Promise<void>
  clear(): Promise<void>
}
