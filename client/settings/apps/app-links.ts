import { peek, type Scope } from '#client/core'
import { tavrikIsInsideDesktopShell } from '#client/shell'
import { isListSupportedByApp } from '#shared/apps/app-rules'
import type { App, AppType } from '#shared/apps/apps'

/** Links to the other apps. An app that knows the open list shows it, too. */
export function makeAppLinks(scope: Scope) {
  const urls = scope.service('TavrikUrlService')
  const store = scope.service('TavrikStore')
  const { list$ } = scope.service('NavigationBarParameterService')
  const { appHosts, isMobileApp } = scope.service('globals')
  const isInBrowser = !isMobileApp && !tavrikIsInsideDesktopShell

  function findPath({ type }: App): string {
    const list = peek(list$)
    return list?.shortId && isListSupportedByApp({ appType: type as AppType, list })
      ? urls.getListHref({ listShortId: list.shortId, listName: list.name, includeView: false }).replace(/^#!?/, '')
      : '/'
  }
  const getPlainHref = (app: App) => urls.convertToAppUrl(urls.getAppUrl(findPath(app)), app)
  return {
    getHref: (app: App): string =>
      // This server knows the way, and signs people in at its end.
      isInBrowser && appHosts[app.type as AppType]
        ? `/api/v1/auth/apps/${app.type}?${new URLSearchParams({ next: findPath(app) })}`
        : getPlainHref(app),
    open(app: App, event: MouseEvent): void {
      // Inside the desktop app each app has a window of its own.
      if (tavrikIsInsideDesktopShell) urls.openInApp(urls.getAppUrl(findPath(app)), { type: app.type as AppType })
      // Without the server the other app opens by itself, if it was open on this device before.
      else if (!store.isOnline()) location.assign(getPlainHref(app))
      else return
      event.preventDefault()
    },
  }
}
