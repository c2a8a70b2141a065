/**
 * `TavrikMobileService`: what the page asks of the phone app around it. It is there only inside that app: others look for
 * it with `findService`. What an older app can't do takes its fallback.
 */
import { type Needs, type Observable, peek, Scope, stringifyQuery } from '#client/core'
import type { AppType } from '#shared/apps/apps'
import { followAccessoryBar, followKeyboard } from './keyboard'

type Query = Parameters<typeof stringifyQuery>[0]

export interface TavrikMobileService {
  getAppVersion(): Promise<string | null>
  /** Over the app where the phone can, else in the system's browser. */
  openBrowserTab(url: string): void
  closeBrowserTab(): void
  isKeyboardOpen(): boolean
  accessoryBarIsVisible$: Observable<boolean>
  /** By which the system finds the app. */
  getCustomUrlScheme(): string
  /** Providers refuse the windows of apps: a tab of the browser signs in, and comes back by the app's own scheme. */
  authenticateThirdParty(way: { url: string; query?: Query; nextState?: string | null | undefined }): void
  /** The shell is ready. */
  onDeviceReady(): Promise<void>
}

declare module '#client/core' {
  interface Services {
    TavrikMobileService: TavrikMobileService
  }
}

export const mobileNeeds = ['DeviceShell', 'TavrikGlobalEventService', 'globals'] as const

/** The server lets providers answer to no other. */
export const getCustomUrlScheme = (appType: AppType): string => `tavrik-${appType}`

export function makeMobileService(needed: Needs<(typeof mobileNeeds)[number]>): TavrikMobileService {
  const { DeviceShell: shell, TavrikGlobalEventService, globals } = needed
  const scope = new Scope('TavrikMobileService')
  const { focusedElement$ } = TavrikGlobalEventService
  const isKeyboardOpen$ = followKeyboard(scope, focusedElement$, shell?.keyboard)
  const scheme = getCustomUrlScheme(globals.appType)
  let hasTabs = false

  function openBrowserTab(url: string): void {
    if (shell?.browser && hasTabs) void shell.browser.openTab(url)
    else window.open(url, '_blank')
  }
  return {
    getAppVersion: async () => shell?.appVersion ?? null,
    openBrowserTab,
    closeBrowserTab: () => shell?.browser?.closeTab(),
    isKeyboardOpen: () => peek(isKeyboardOpen$),
    accessoryBarIsVisible$: followAccessoryBar(scope, focusedElement$),
    getCustomUrlScheme: () => scheme,
    authenticateThirdParty({ url, query, nextState }) {
      const redirectUrl = `${scheme}:///login${stringifyQuery({ nextState })}`
      openBrowserTab(url + stringifyQuery({ ...query, redirectUrl }))
    },
    async onDeviceReady() {
      shell?.keyboard?.hideFormAccessoryBar?.()
      hasTabs = (await shell?.browser?.hasTabs()) ?? false
    },
  }
}
