/** What the page adds inside the desktop app, and only there: the start fetches this file when it finds such an app. */
import { findService, module, type Needs, ObservableValue, Scope } from '#client/core'
import type texts from '#localization/en/desktop.json'
import { loadWordingsOf } from '../language/wordings'
import { makeBadge } from './badge'
import { desktopNeeds, makeDesktopService } from './desktop-service'
import { keepForeignLinksOutside } from './links'
import { makeApplicationMenu, makeDockMenu } from './menus'
import { offerNewerDesktopApp } from './new-version'

const needs = [
  'Injector',
  'DesktopShell',
  'TavrikDesktopService',
  'TavrikLanguageService',
  'TavrikGlobalEventService',
  'AuthenticationService',
  'TavrikUrlService',
  'ToastService',
  'TavrikConfirmService',
  'globals',
] as const
type Dependencies = Needs<(typeof needs)[number]>

/** The menu bar belongs to all windows: the one in front says what it holds. */
async function followMenus(scope: Scope, needed: Dependencies): Promise<void> {
  const { Injector, DesktopShell, TavrikLanguageService, TavrikGlobalEventService } = needed
  const { menu, dock, is } = DesktopShell
  const { documentHasFocus$ } = TavrikGlobalEventService
  await TavrikLanguageService.isReady()
  // A menu without words is still better than none.
  await loadWordingsOf('desktop').catch(() => {})
  const follow = <Menu>(make: (injector: typeof Injector) => Menu, show: (menu: Menu) => void) =>
    scope.own(
      scope
        .ComputedObservableValue(() => (documentHasFocus$.getValue() ? make(Injector) : undefined))
        .stream(made => made && show(made)),
    )
  if (menu) follow(makeApplicationMenu, items => menu.setMenu(items))
  if (is?.macos && dock?.setMenu) follow(makeDockMenu, items => dock.setMenu?.(items))
}

/** A guest has no news. Whoever is signed in has them counted once the areas are there. */
function followNews(scope: Scope, { Injector, DesktopShell, AuthenticationService }: Dependencies): void {
  const show = makeBadge(DesktopShell)
  const areAreasThere$ = findService(Injector, 'Areas')?.isAllThere$ ?? ObservableValue(true)
  scope.own(
    scope
      .ComputedObservableValue(() => {
        if (!AuthenticationService.isRegistered()) return 0
        return (
          areAreasThere$.getValue() && findService(Injector, 'NotificationService')?.newNotificationsCount$.getValue()
        )
      })
      .stream(count => typeof count === 'number' && show(count)),
  )
}

export default module('tavrik.desktop', { requires: ['tavgular', 'tavrik.ui', 'tavrik.localization'] })
  .factory('TavrikDesktopService', desktopNeeds, makeDesktopService)
  .run(needs, needed => {
    const { TavrikDesktopService } = needed
    const scope = new Scope('desktop')
    keepForeignLinksOutside(scope, needed, TavrikDesktopService.openUrl)
    TavrikDesktopService.isFullScreen$.stream(
      isFullScreen => void document.body.classList.toggle('tavrik-desktop-shell--fullscreen', isFullScreen),
    )
    followNews(scope, needed)
    void followMenus(scope, needed)
    // A check that fails shows nothing.
    offerNewerDesktopApp(needed).catch(() => {})
  })

declare module '#client/core' {
  interface Texts extends DesktopTexts {}
}
type DesktopTexts = typeof texts
