/**
 * The desktop app around the page. It offers itself on the page as `tavrikDesktopShell`; in a browser it is an empty
 * object. Every member can be missing, in an older app too: ask for it first. Answers may be promises or plain values.
 */
import type { Stop } from '#client/core'

type Soon<T> = T | Promise<T>

export interface DesktopShell {
  readonly is?: {
    readonly macos?: boolean
    readonly windows?: boolean
    readonly development?: boolean
    readonly windowsStore?: boolean
  }
  readonly version?: string
  getAppVersion?(): Soon<string>

  /** In the system's browser, or in the app to which the address belongs. */
  openUrl?(url: string): Soon<unknown>
  openPopup?(url: string, options?: { frameless?: boolean }): Soon<unknown>
  /** Another window of this app, at a path of the client. */
  openWindow?(path: string): Soon<unknown>
  closeOtherWindows?(): void
  readonly fullscreen?: { isFullScreen(): Soon<boolean>; onChange(listener: () => void): Stop }
  getCurrentWindow?(): DesktopWindow | undefined

  /**
   * Waits for the result of a sign-in elsewhere, and answers with the address that it must be sent to. `data` is then
   * shown.
   */
  startOAuthServer?(options: { data: string }): Promise<string>
  clearStorageData?(options?: object): Soon<unknown>
  /** `mailto:` gives the name of the mail program; nothing when no app takes such addresses. */
  getApplicationNameForProtocol?(protocol: string): Soon<string | undefined>
  /** Settles when the file is there. */
  download?(url: string): Promise<unknown>

  readonly menu?: { setMenu(items: readonly DesktopMenuItem[]): void }
  readonly dock?: { setMenu?(items: readonly DesktopMenuItem[]): void; setBadgeCount?(count: number): void }
  readonly icon?: { setOverlayIconFromDataURL?(image: string | null, description: string): void }
}

export interface DesktopWindow {
  isFullScreen(): boolean
  on(event: 'enter-full-screen' | 'leave-full-screen', listener: () => void): void
}

export interface DesktopMenuItem {
  label?: string
  /** Such as `CommandOrControl+F`. */
  accelerator?: string
  click?: () => void
  /** Something that the system does itself, such as `quit`. */
  role?: string
  type?: 'separator'
  submenu?: readonly DesktopMenuItem[]
}

declare module '#client/core' {
  interface Services {
    DesktopShell: DesktopShell
  }
}

declare global {
  var tavrikDesktopShell: DesktopShell | undefined
  /** What apps set that are older than the object above. */
  var tavrikLegacyDesktopShell:
    | { isThere?: unknown; isFromWindowsStore?: unknown; version?: string; download?: DesktopShell['download'] }
    | undefined
}
