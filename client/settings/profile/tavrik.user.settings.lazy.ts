import { module } from '#client/core'
import type appTexts from '#localization/en/settings.app.json'
import type appearanceTexts from '#localization/en/settings.appearance.json'
import type appsTexts from '#localization/en/settings.apps.json'
import type archiveTexts from '#localization/en/settings.archive.json'
import type connectedTexts from '#localization/en/settings.connected-apps.json'
import type formatTexts from '#localization/en/settings.formats.json'
import type privacyTexts from '#localization/en/settings.privacy.json'
import type texts from '#localization/en/settings.profile.json'
import type securityTexts from '#localization/en/settings.security.json'
import { makeProfileSettingsService } from './profile-settings-service'

export default module('tavrik.user.settings').factory(
  'ProfileSettingsService',
  ['TavrikStore', 'ToastService'],
  makeProfileSettingsService,
)

declare module '#client/core' {
  interface Texts extends SettingsTexts {}
}
type SettingsTexts = typeof texts &
  typeof appsTexts &
  typeof archiveTexts &
  typeof privacyTexts &
  typeof connectedTexts &
  typeof appTexts &
  typeof securityTexts &
  typeof appearanceTexts &
  typeof formatTexts
