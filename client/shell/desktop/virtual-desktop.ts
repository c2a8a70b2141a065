/**
 * A desktop app that exists in memory, for tests. `seen` is what somebody sees who looks at the computer. The function
 * needs nothing around it, so a test can also put it into a page before the page's own scripts:
 *
 *     page.addInitScript(`virtualDesktop = (${makeVirtualDesktop})('windows'); tavrikDesktopShell = virtualDesktop.shell`)
 */
import type { DesktopMenuItem, DesktopShell } from './desktop-shell'

export type VirtualDesktop = ReturnType<typeof makeVirtualDesktop>

export function makeVirtualDesktop(system: 'macos' | 'windows' = 'macos') {
  const fullScreenListeners = new Set<() => void>()
  const seen = {
    isFullScreen: false,
    menu: [] as readonly DesktopMenuItem[],
    dockMenu: [] as readonly DesktopMenuItem[],
    badge: 0,
    overlay: null as { image: string; description: string } | null,
    /** Addresses that left the app, and paths of further windows. */
    opened: [] as string[],
    windows: ['/'],
    /** By their paths. Downloads belong into the folder `/downloads`. */
    files: {} as Record<string, string>,
  }
  const see = (changes: Partial<typeof seen>) => void Object.assign(seen, changes)

  /** As careless as an app may be: it writes whatever comes, under the name that the server gives. */
  async function download(url: string): Promise<void> {
    const response = await fetch(url)
    if (!response.ok) throw new Error(`${url} answers ${response.status}`)
    const [, name = 'download'] =
      /filename\*=UTF-8''([^;]+)/.exec(response.headers.get('content-disposition') ?? '') ?? []
    const content = await response.text()
    seen.files[new URL(decodeURIComponent(name), 'file:///downloads/').pathname] = content
  }

  const shell = {
    is: { macos: system === 'macos', windows: system === 'windows', development: false, windowsStore: false },
    version: '3.0.0',
    openUrl: async url => seen.opened.push(url),
    openPopup: async url => seen.opened.push(url),
    openWindow: async path => seen.windows.push(path),
    closeOtherWindows: () => see({ windows: seen.windows.slice(0, 1) }),
    clearStorageData: async () => {},
    fullscreen: {
      isFullScreen: () => seen.isFullScreen,
      onChange(listener) {
        fullScreenListeners.add(listener)
        return () => fullScreenListeners.delete(listener)
      },
    },
    startOAuthServer: async () => 'http://127.0.0.1:4321/login',
    getApplicationNameForProtocol: async protocol => (protocol === 'mailto:' ? 'Mail' : ''),
    download,
    menu: { setMenu: items => see({ menu: items }) },
    dock: { setMenu: items => see({ dockMenu: items }), setBadgeCount: count => see({ badge: count }) },
    icon: {
      setOverlayIconFromDataURL: (image, description) =>
        see({ overlay: image === null ? null : { image, description } }),
    },
  } satisfies DesktopShell

  /** Everything in a menu that can be pressed, as "File / New window". */
  function listEntries(items: readonly DesktopMenuItem[], path = ''): { path: string; click: () => void }[] {
    return items.flatMap(({ label = '', click, submenu = [] }) => [
      ...(click ? [{ path: path + label, click }] : []),
      ...listEntries(submenu, `${path}${label} / `),
    ])
  }
  return {
    shell,
    seen,
    getEntries: (menu: 'menu' | 'dockMenu' = 'menu') => listEntries(seen[menu]).map(({ path }) => path),
    press(path: string, menu: 'menu' | 'dockMenu' = 'menu') {
      const entry = listEntries(seen[menu]).find(entry => entry.path === path)
      if (!entry) throw new Error(`No ${path} in the menu`)
      entry.click()
    },
    toggleFullScreen() {
      seen.isFullScreen = !seen.isFullScreen
      for (const tell of fullScreenListeners) tell()
    },
  }
}
