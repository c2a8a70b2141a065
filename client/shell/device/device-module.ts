/** What the page adds inside the phone app, and only there: the start fetches this file for such a build. */
import { module, type Needs, Scope } from '#client/core'

export { findDevice } from './find-device'

import { openEntrances } from './entrances'
import { makeIntentService } from './intents'
import { followLinks, openLinksOutside } from './links'
import { makeMeetings } from './meetings'
import { makeMobileService, mobileNeeds } from './mobile-service'
import { makePushNotificationService, pushNeeds } from './push-notifications'
import { makeStatusBarService, statusBarNeeds } from './status-bar'
import { makeUpdateService, updateNeeds } from './update-service'

const needs = [
  'DeviceShell',
  'TavrikMobileService',
  'TavrikMobilePushNotificationService',
  'TavrikMobileStatusBarService',
  'TavrikMobileUpdateService',
  'TavrikMobileIntentService',
  'TavrikLanguageService',
  'TavrikConfirmService',
  'AuthenticationService',
  'GlobalShortcutsService',
  'TavrikUrlService',
  'TavrikRouter',
  'TavrikStore',
  'Areas',
  'appConfig',
  'globals',
  'Logger',
] as const
type Dependencies = Needs<(typeof needs)[number]>

/** Pictures and downloads are asked for without the store, so the web view sends the token itself. */
function keepCookie({ DeviceShell: shell, TavrikStore, TavrikUrlService, globals }: Dependencies): void {
  const cookies = shell?.cookies
  if (!cookies) return
  async function update(): Promise<void> {
    const value = await TavrikStore.accessToken().load()
    if (!value) return cookies?.clear()
    return cookies?.set({
      url: globals.serverUrl,
      name: 'access_token',
      value,
      domain: `.${TavrikUrlService.getBaseHostname()}`,
      secure: true,
      sameSite: 'None',
    })
  }
  const updateQuietly = () => void update().catch(() => {})
  TavrikStore.accessToken().subscribe(updateQuietly)
  updateQuietly()
}

async function start(needed: Dependencies): Promise<void> {
  const { DeviceShell: shell, TavrikMobileUpdateService: updates, Logger, globals } = needed
  if (!shell) return
  await shell.ready
  Logger.debug('The device is ready')
  needed.TavrikMobilePushNotificationService.onDeviceReady()
  needed.TavrikMobileStatusBarService.onDeviceReady()
  void updates.onDeviceReady()
  void needed.TavrikMobileService.onDeviceReady()
  openLinksOutside(new Scope('links of the phone app'), needed)
  followLinks(needed)
  if (globals.environment !== 'production') updates.tellEvents()
  shell.onResume(() => void updates.updateOnResume())
  openEntrances(needed)
  keepCookie(needed)
}

export default module('tavrik.device', { requires: ['tavgular', 'tavrik.ui', 'tavrik.localization'] })
  .factory('TavrikMobileService', mobileNeeds, makeMobileService)
  .factory('TavrikMobilePushNotificationService', pushNeeds, makePushNotificationService)
  .factory('TavrikMobileStatusBarService', statusBarNeeds, makeStatusBarService)
  .factory('TavrikMobileUpdateService', updateNeeds, makeUpdateService)
  .factory('TavrikMobileIntentService', ['DeviceShell'], makeIntentService)
  .factory('JitsiMeetMobileService', ['DeviceShell'], makeMeetings)
  .run(needs, needed => void start(needed).catch(console.error))
