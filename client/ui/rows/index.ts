export { CheckboxRow, DisclosureIndicator, ListRow, type ListRowProps, SwitchRow } from './list-row'
export { FieldRow, ListRowInput } from './list-row-input'
export { List, ListSection } from './list-section'
export { SavedTextRow } from './saved-text-row'
