/** What another view adds to a table, whose columns, cells, sums and rows it uses. */
import type { ComponentChildren } from 'preact'
import type { Observable } from '#client/core'
import type { ListViewContext, OpenListView } from '#client/lists'
import type { NewEntry } from '#contract/entries'
import type { TableController } from './table-controller'

/** The view's settings as the table is to read them, and where it writes them. */
export type TableView = Pick<
  OpenListView,
  'uuid' | 'name' | 'isPublic' | 'settings$' | 'extendSettings' | 'save' | 'setElementConfig' | 'setWidthOfElement'
>
export type TableContext = Omit<ListViewContext, 'view'> & { view: TableView }

/** Something like a timeline, in the same rows. All columns stand still then, and it scrolls below them. */
export interface BesideColumns {
  /** From the start of the first column. */
  canvasWidth$: Observable<number>
  /** In pixels. */
  leastColumnWidth: number
  /** Over the rows, and over the header. Both are rendered at the upper edge of what is in sight. */
  renderBody(table: TableController): ComponentChildren
  renderHeader(table: TableController): ComponentChildren
  /** In place of the table's own words while it has no entries. Nothing: those hold. */
  renderNothing(): ComponentChildren
  /** Besides what is typed. */
  valuesOfNewEntry(): NewEntry
}
