export { CheckboxRow, DisclosureIndicator, ListRow, type ListRowProps, SwitchRow } from './list-row'
export { List, ListSection } from './list-section'
