/** Fields as a whole: making them, their settings, and what is done with them. Its dialogs are opened by their names. */
import type texts from '#localization/en/field-settings.json'

declare module '#client/core' {
  interface Texts extends FieldSettingsTexts {}
}
type FieldSettingsTexts = typeof texts
