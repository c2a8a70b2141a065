/** The dialogs that make and change lists and workspaces. They are opened by their names, and loaded then. */
import type addonTexts from '#localization/en/dialogs.addons.json'
import type texts from '#localization/en/dialogs.json'
import type settingsTexts from '#localization/en/dialogs.settings.json'

export { type ArchivedPlace, ArchivedPlaces } from './archive/archived-places'
export { openGrantWindow } from './grant-window'

declare module '#client/core' {
  interface Texts extends DialogTexts {}
}
type DialogTexts = typeof texts & typeof addonTexts & typeof settingsTexts
