/**
 * `TavrikDesktopService`: what the page asks of the desktop app around it. It is there only inside that app: others look
 * for it with `findService`. What an older app can't do takes its fallback.
 */
import { type Needs, type Observable, stringifyQuery, text } from '#client/core'
import type { StoredFile } from '#contract/files'
import type { AppType } from '#shared/apps/apps'
import type { DesktopShell } from './desktop-shell'
import { followFullScreen } from './full-screen'
import { findLowestVersions, isAtLeast } from './versions'

type Query = Parameters<typeof stringifyQuery>[0]

export interface TavrikDesktopService {
  isDesktopApp(): boolean
  isMacOS(): boolean
  getAppVersion(): Promise<string>
  isLatestVersion(): Promise<boolean>
  canPreviewPDFInIframe(): Promise<boolean>
  isFullScreen$: Observable<boolean>

  /** In the system's browser, or in the app to which the address belongs. */
  openUrl(url: string): Promise<unknown>
  openPopup(url: string, options?: { frameless?: boolean }): Promise<unknown>
  /** Without a colon. */
  isAppProtocolSupported(protocol: string): Promise<boolean>
  isAppInstalled(appType: AppType): Promise<boolean>
  /** In the desktop app of that product where there is one, else in the browser. */
  openUrlInApp(target: { url: string; appType: AppType }): Promise<unknown>

  oAuthSupported(): boolean
  /** Providers refuse windows of apps: the system's browser signs in, and the app waits at an address of its own. */
  authenticateThirdParty(way: { url: string; query?: Query; nextState?: string | null | undefined }): Promise<unknown>
  closeOtherWindows(): void
  clearStorageData(options?: object): Promise<unknown>
  /** `promise` is the download's own. People are told how it goes. */
  downloadFile(file: Pick<StoredFile, 'shortId'>): { promise: Promise<unknown> }
}

declare module '#client/core' {
  interface Services {
    TavrikDesktopService: TavrikDesktopService
  }
}

/** In milliseconds. */
const readingTime = 3000

export const desktopNeeds = ['DesktopShell', 'TavrikUrlService', 'ToastService', 'globals'] as const

/** By which the system knows the desktop app of a product. */
const getAppProtocol = (appType: AppType): string => `tavrik-${appType}`

export function makeDesktopService(needed: Needs<(typeof desktopNeeds)[number]>): TavrikDesktopService {
  const { TavrikUrlService: urls, ToastService, globals } = needed
  const shell: DesktopShell = needed.DesktopShell
  const lowest = findLowestVersions(globals.appType, location.hostname)

  const getAppVersion = async () =>
    (await shell.getAppVersion?.()) ?? shell.version ?? globalThis.tavrikLegacyDesktopShell?.version ?? '0.0.0'

  async function openUrl(url: string): Promise<unknown> {
    return shell.openUrl ? shell.openUrl(url) : void window.open(url, '_blank', 'noopener')
  }
  const isAppProtocolSupported = async (protocol: string) =>
    Boolean(await shell.getApplicationNameForProtocol?.(`${protocol}:`))

  async function downloadWithToast(download: Promise<unknown>): Promise<unknown> {
    const toast = ToastService.create({ title: text('FILES.PREVIEW.DOWNLOADING'), showSpinner: true })
    try {
      const answer = await download
      toast.update({ type: 'success', showSpinner: false, title: text('FILES.PREVIEW.DOWNLOAD_SUCCES') })
      toast.setToastTimeout(readingTime)
      return answer
    } catch (error) {
      console.error('A download failed', error)
      const title = text('FILES.PREVIEW.DOWNLOAD_FAILED')
      const message = text('FILES.PREVIEW.DOWNLOAD_FAILED_INFO')
      toast.update({ type: 'error', showSpinner: false, title, message })
      throw error
    }
  }

  return {
    isDesktopApp: () => true,
    isMacOS: () => shell.is?.macos === true,
    getAppVersion,
    isLatestVersion: async () => isAtLeast(await getAppVersion(), lowest.latest),
    canPreviewPDFInIframe: async () => isAtLeast(await getAppVersion(), lowest.pdf),
    isFullScreen$: followFullScreen(shell),

    openUrl,
    openPopup: async (url, options) => (shell.openPopup ? shell.openPopup(url, options) : openUrl(url)),
    isAppProtocolSupported,
    isAppInstalled: appType => isAppProtocolSupported(getAppProtocol(appType)),
    async openUrlInApp({ url, appType }) {
      const protocol = getAppProtocol(appType)
      const { pathname, search, hash } = new URL(url, location.origin)
      return openUrl(
        (await isAppProtocolSupported(protocol))
          ? `${protocol}:${pathname}${search}${hash}`
          : urls.convertToAppUrl(url, { type: appType }),
      )
    },

    oAuthSupported: () => Boolean(shell.startOAuthServer),
    async authenticateThirdParty({ url, query, nextState }) {
      const waitingAt = await shell.startOAuthServer?.({
        data: text('THIRD_PARTY_AUTH.LOGIN_SUCCESS_IN_DESKTOP_APP'),
      })
      return openUrl(url + stringifyQuery({ ...query, redirectUrl: waitingAt + stringifyQuery({ nextState }) }))
    },
    closeOtherWindows: () => shell.closeOtherWindows?.(),
    clearStorageData: async options => shell.clearStorageData?.(options),

    downloadFile({ shortId }) {
      const url = urls.fileUrl({ fileShortId: shortId })
      const download = shell.download ?? globalThis.tavrikLegacyDesktopShell?.download
      return { promise: download ? downloadWithToast(download(url)) : openUrl(`${url}?dl=true`) }
    },
  }
}
