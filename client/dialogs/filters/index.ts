/** The dialogs in which filters are built, saved and chosen. They are opened by their names, and loaded then. */
import type texts from '#localization/en/dialogs.filters.json'

declare module '#client/core' {
  interface Texts extends FilterDialogTexts {}
}
type FilterDialogTexts = typeof texts
