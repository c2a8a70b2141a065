/** Writes onto the body where the page runs and what it shows, so that style sheets can follow without code. */
import type { UIRouter } from '@uirouter/core'
import { device, tavrikIsOnMobile, tavrikIsOnMobilePhone, tavrikIsOnTablet } from '#client/core'
import { detectBrowser } from './browser'
import { tavrikInWindowsStore, tavrikIsInsideAnIframe, tavrikIsInsideDesktopShell } from './constants'
import type { Globals } from './globals'

interface PageContext {
  globals: Globals
  router: UIRouter
}

/**
 * Classes for device, host and browser are worked out once and only added. Those for the state are
 * set anew after each successful transition, so until the first one this function has written none
 * of them.
 */
export function writeBodyClasses({ classList }: Element, { globals, router }: PageContext): void {
  const { name, engine, version } = detectBrowser(navigator.userAgent)
  // Each key is a class name, each value tells whether it holds. Where the browser is not
  // recognised a key ends in `undefined`, but its value is undefined too, so it is dropped below.
  // Version `17.4.1` gives `tavrik-browser-version-17`.
  const facts = {
    [tavrikIsOnMobile ? 'tavrik-mobile' : 'tavrik-desktop']: true,
    'tavrik-mobile-app': globals.isMobileApp,
    'tavrik-desktop-shell': tavrikIsInsideDesktopShell,
    'tavrik-windows-store': tavrikInWindowsStore,
    'tavrik-mac-os': device.isMacOS,
    'tavrik-ios': device.isIOS,
    'tavrik-inside-iframe': tavrikIsInsideAnIframe,
    'tavrik-mobile-phone': tavrikIsOnMobilePhone,
    'tavrik-tablet': tavrikIsOnTablet,
    [`tavrik-browser-${name}`]: name,
    'tavrik-browser-android': device.isAndroid,
    'tavrik-browser-ios': device.isIOS,
    [`tavrik-browser-engine-${engine}`]: engine,
    [`tavrik-browser-version-${version?.split('.')[0]}`]: version,
  }
  classList.add(...Object.entries(facts).flatMap(([className, holds]) => (holds ? className : [])))
  // The empty criteria match every transition. The second argument of `toggle` sets or removes by
  // the test, so going from `list` to `list.entry` keeps `tavrik-is-on-list-view`, and `userView`
  // swaps it for `tavrik-is-on-user-view`. A state without a name counts as an empty string and
  // matches nothing.
  router.transitionService.onSuccess({}, transition => {
    for (const [className, pattern] of Object.entries(stateClasses))
      classList.toggle(className, pattern.test(transition.to().name ?? ''))
  })
}

/** Whether each holds for the state that is shown. */
const stateClasses: Readonly<Record<string, RegExp>> = {
  'tavrik-is-on-view': /^(list(\..+)?|userView)$/,
  'tavrik-is-on-user-view': /^userView$/,
  'tavrik-is-on-list-view': /^list(\..+)?$/,
  'tavrik-login': /^login$/,
  'tavrik-register': /^register$/,
  'tavrik-is-on-templates-page': /^templates(\..+)?$/,
  'tavrik-is-on-integration-config-page': /^msteams/,
  'tavrik-is-on-inline-dialog-page': /^(oauthClients$|apiDocumentation|templates)/,
  'tavrik-keep-navigation-bar-background': /^(login|register|verifyEmail|organizationInvite)$/,
}
