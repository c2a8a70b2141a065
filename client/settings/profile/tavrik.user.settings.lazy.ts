import { module } from '#client/core'
import type texts from '#localization/en/settings.profile.json'
import { makeProfileSettingsService } from './profile-settings-service'

export default module('tavrik.user.settings').factory('ProfileSettingsService', ['TavrikStore'], makeProfileSettingsService)

declare module '#client/core' {
  interface Texts extends ProfileTexts {}
}
type ProfileTexts = typeof texts
