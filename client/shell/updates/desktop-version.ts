/** The desktop app does not renew itself as the page does: whoever runs an old one is told where the new one is. */
import { type Needs, text } from '#client/core'
import { type AppType, apps } from '#shared/apps/apps'

/** The lowest version that counts as up to date. */
const latestVersions: Partial<Record<AppType, string>> = {
  base: '3.0.0',
  todos: '2.0.0',
  chat: '2.0.0',
  quillbrook: '2.0.0',
  forms: '2.0.0',
}

export async function offerNewerDesktopApp({
  globals,
  TavrikLanguageService,
  Injector,
}: Needs<'globals' | 'TavrikLanguageService' | 'Injector'>) {
  const [shell, urls] = [Injector.get('DesktopShell'), Injector.get('TavrikUrlService')]
  const version =
    (await shell.getAppVersion?.()) ?? shell.version ?? globalThis.tavrikLegacyDesktopShell?.version ?? '0.0.0'
  if (version.localeCompare(latestVersions[globals.appType] ?? '', 'en', { numeric: true }) >= 0) return
  await TavrikLanguageService.isReady()
  const address = urls.getAbsoluteMarketingPath(urls.marketingPageIds.apps)
  if (!address) return

  function download(): void {
    if (shell.openUrl) shell.openUrl(address as string)
    else urls.openInNewTab(address as string)
    toast.dismiss()
  }
  const toast = Injector.get('ToastService').create({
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
