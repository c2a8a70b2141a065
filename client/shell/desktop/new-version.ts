/** The desktop app does not renew itself as the page does: whoever runs an old one is told where the new one is. */
import { type Needs, text } from '#client/core'
import { apps } from '#shared/apps/apps'

type Dependencies = Needs<
  'globals' | 'TavrikDesktopService' | 'TavrikLanguageService' | 'TavrikUrlService' | 'ToastService'
>

export async function offerNewerDesktopApp(needed: Dependencies): Promise<void> {
  const { globals, TavrikDesktopService, TavrikLanguageService, TavrikUrlService: urls, ToastService } = needed
  if (await TavrikDesktopService.isLatestVersion()) return
  await TavrikLanguageService.isReady()
  const address = urls.getAbsoluteMarketingPath(urls.marketingPageIds.apps)
  if (!address) return

  function download(): void {
    void TavrikDesktopService.openUrl(address as string)
    toast.dismiss()
  }
  const toast = ToastService.create({
    title: text('TAVRIK_VERSION.NEW_DESKTOP_APP_VERSION'),
    message: text('TAVRIK_VERSION.NEW_DESKTOP_APP_VERSION_INFO', { app: apps[globals.appType].name }),
    showDismissButton: true,
    showCustomButton: true,
    customButtonText: text('TAVRIK_VERSION.DOWNLOAD'),
    customButtonIcon: 'ti ti-download',
    onCustomButtonClicked: download,
    onClick: download,
  })
}
