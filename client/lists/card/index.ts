/** The entry card, which every view and dialog shows entries with, and what can be done beside it. */
import type texts from '#localization/en/lists.card.json'

export { openOccurrence } from './card-actions'
export { type CardEvents, editTitleOfCard, findCard, holdEditedCards } from './card-events'
export { EntryCard, type EntryCardProps } from './entry-card'
export { focusCard, leaveForCard, listenForTabToCard } from './focus-card'

declare module '#client/core' {
  interface Texts extends CardTexts {}
}
type CardTexts = typeof texts
