import { component, device, text } from '#client/core'
import { Button, type IconName, Notice } from '#client/ui'
import { tavrikIsInsideDesktopShell } from '../platform/constants'

/** The first that fits counts: Android calls itself Linux too. */
const platforms: readonly (readonly [isThis: boolean, name: string, icon: IconName])[] = [
  [device.isAndroid, 'Android', 'brand-android'],
  [device.isIOS, 'iOS', 'brand-apple'],
  [device.isMacOS, 'macOS', 'brand-apple'],
  [device.isWindows, 'Windows', 'brand-windows'],
  [navigator.userAgent.includes('Linux'), 'Linux', 'device-desktop'],
]

/** Tells whoever works in a browser that there is an app for their device, where a site is set that offers it. */
export const InstallAppBanner = component('tavrikInstallAppBanner', (_, scope) => {
  const { getAbsoluteMarketingPath, marketingPageIds, openInNewTab } = scope.service('TavrikUrlService')
  const [, platform, icon] = platforms.find(([isThis]) => isThis) ?? []
  const isInBrowser = !scope.service('globals').isMobileApp && !tavrikIsInsideDesktopShell

  return () => {
    const address = getAbsoluteMarketingPath(marketingPageIds.apps)
    if (!isInBrowser || !platform || !address) return null
    const action = (
      <Button size="s" onPress={() => openInNewTab(address)}>
        {text('ROUTES.GET_APP')}
      </Button>
    )
    return (
      <Notice icon={icon} action={action}>
        {text('INSTALL_APP_ON_PLATFORM', { platform })}
      </Notice>
    )
  }
})
