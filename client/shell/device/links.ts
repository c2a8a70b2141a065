/** Links that lead into the phone app, and those that lead out of it. */
import { type Needs, parseUrl, type Scope, stringifyQuery } from '#client/core'
import { keepForeignLinksOutside } from '../desktop/links'
import type { DeviceLink } from './device-shell'

type Dependencies = Needs<'DeviceShell' | 'TavrikRouter' | 'TavrikMobileService'>

/** A provider's sign-in comes back this way, too. */
export function followLinks({ DeviceShell: shell, TavrikRouter, TavrikMobileService }: Dependencies): void {
  function follow({ path, params, hash }: DeviceLink): void {
    TavrikMobileService.closeBrowserTab()
    const anchor = hash?.replace(/^#/, '')
    TavrikRouter.urlService.url(
      `/${(path ?? '').replace(/^\/+/, '')}${stringifyQuery(params)}${anchor ? `#${anchor}` : ''}`,
    )
  }
  shell?.links?.onOpenUrl(url => {
    const parsed = parseUrl(url)
    // What another app shares comes by itself.
    if (!parsed || parsed.protocol.endsWith('share:')) return TavrikMobileService.closeBrowserTab()
    return follow({ path: parsed.pathname, params: parsed.params, hash: parsed.hash })
  })
  shell?.links?.onUniversalLink(follow)
}

/** The app has no way back from another site. */
export function openLinksOutside(scope: Scope, needed: Needs<'DeviceShell' | 'TavrikConfirmService'>): void {
  const { browser } = needed.DeviceShell ?? {}
  if (!browser) return
  globalThis.open = (url = '') => {
    browser.openOutside(String(url))
    return true as never
  }
  keepForeignLinksOutside(scope, needed, url => browser.openOutside(url))
}
