import { peek, type Scope } from '#client/core'
import { tavrikIsInsideDesktopShell } from '#client/shell'
import { isListSupportedByApp } from '#shared/apps/app-rules'
import type { App } from '#shared/apps/apps'

/** Links to the other apps. An app that knows the open list shows it, too. */
export function makeAppLinks(scope: Scope) {
  const urls = scope.service('TavrikUrlService')
  const { list$ } = scope.service('NavigationBarParameterService')
  const { appHosts, isMobileApp } = scope.service('globals')
  const isInBrowser = !isMobileApp && !tavrikIsInsideDesktopShell

  function findPath({ type }: App): string {
    const list = peek(list$)
    return list?.shortId && isListSupportedByApp({ appType: type as never, list })
      ? urls.getListHref({ listShortId: list.shortId, listName: list.name, includeView: false })
      : '/'
  }
  return {
    getHref(app: App): string {
      const path = findPath(app)
      // This server knows the way, and signs people in at its end.
      return isInBrowser && appHosts[app.type as keyof typeof appHosts]
        ? `/api/v1/auth/apps/${app.type}?${new URLSearchParams({ next: path })}`
        : urls.convertToAppUrl(urls.getAppUrl(path.replace(/^#!?/, '')), app)
    },
    /** Inside the desktop app each app has a window of its own. */
    open(app: App, event: MouseEvent): void {
      if (!tavrikIsInsideDesktopShell) return
      event.preventDefault()
      urls.openInApp(urls.getAppUrl(findPath(app)), { type: app.type as never })
    },
  }
}
