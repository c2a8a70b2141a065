/** A list as a table. It is opened by its name, `tavrik-table-view`. */
import type texts from '#localization/en/viewModi.json'

export type { BesideColumns, TableContext, TableView as TableSettingsOwner } from './beside'
export type { TableController } from './table-controller'
export { Table } from './table-view'

declare module '#client/core' {
  interface Texts extends TableTexts {}
}
type TableTexts = typeof texts
