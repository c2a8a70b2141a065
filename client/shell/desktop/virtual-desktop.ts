/** A desktop app that exists in memory, for tests. `seen` is what somebody sees who looks at the computer. */
import { TavrikChangeCallbackMixin } from '#client/core'
import type { DesktopMenuItem, DesktopShell } from './desktop-shell'

export function makeVirtualDesktop(system: 'macos' | 'windows' = 'macos') {
  const fullScreenChanged = TavrikChangeCallbackMixin()
  const seen = {
    isFullScreen: false,
    menu: [] as readonly DesktopMenuItem[],
    dockMenu: [] as readonly DesktopMenuItem[],
    badge: 0,
    overlay: null as { image: string; description: string } | null,
    /** Addresses that left the app, and paths of further windows. */
    opened: [] as string[],
    windows: ['/'],
  }
  const see = (changes: Partial<typeof seen>) => void Object.assign(seen, changes)
  const shell = {
    is: { macos: system === 'macos', windows: system === 'windows', development: false, windowsStore: false },
    version: '3.0.0',
    openUrl: async url => seen.opened.push(url),
    openPopup: async url => seen.opened.push(url),
    openWindow: async path => seen.windows.push(path),
    closeOtherWindows: () => see({ windows: seen.windows.slice(0, 1) }),
    clearStorageData: async () => {},
    fullscreen: { isFullScreen: () => seen.isFullScreen, onChange: fullScreenChanged.onChange },
    startOAuthServer: async () => 'http://127.0.0.1:4321/login',
    getApplicationNameForProtocol: async protocol => (protocol === 'mailto:' ? 'Mail' : ''),
    download: async url => seen.opened.push(url),
    menu: { setMenu: items => see({ menu: items }) },
    dock: { setMenu: items => see({ dockMenu: items }), setBadgeCount: count => see({ badge: count }) },
    icon: {
      setOverlayIconFromDataURL: (image, description) =>
        see({ overlay: image === null ? null : { image, description } }),
    },
  } satisfies DesktopShell
  return {
    shell,
    seen,
    toggleFullScreen() {
      seen.isFullScreen = !seen.isFullScreen
      fullScreenChanged.triggerChange()
    },
  }
}
