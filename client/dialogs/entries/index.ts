/** The dialogs that add, move, tag and change entries. They are opened by their names, and loaded then. */
import type texts from '#localization/en/dialogs.entries.json'

declare module '#client/core' {
  interface Texts extends EntryDialogTexts {}
}
type EntryDialogTexts = typeof texts
