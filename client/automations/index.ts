/**
 * What an organization lets the server do by itself: the automations of a list, the editor in which they are built, and
 * the history of their runs. Its dialogs are opened by their names.
 */
import type texts from '#localization/en/automations.json'

declare module '#client/core' {
  interface Texts extends AutomationTexts {}
}
type AutomationTexts = typeof texts
