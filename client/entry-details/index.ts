/** One entry with everything in it. Its dialogs are opened by their names. */
import type archivedTexts from '#localization/en/entry-details.archived.json'
import type texts from '#localization/en/entry-details.json'

export type { EntryDetailsInput } from './details-input'

declare module '#client/core' {
  interface Texts extends DetailsTexts {}
}
type DetailsTexts = typeof texts & typeof archivedTexts
