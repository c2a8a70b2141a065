/** The open list: its entries, which of them are selected, and how it is shown. */
export * from './buttons'
export * from './commands'
export type { EntryRights } from './entry-rights'
export { type EntrySelection, everything, isSelected, noSelection, toggle } from './entry-selection'
export { nameInSentence } from './name-in-sentence'
export type { OpenEntries } from './open-entries'
export { type ElementConfig, elementConfigOf, type ListView, type ViewSettings } from './open-view'
