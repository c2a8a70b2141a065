/**
 * How a list can be shown. Each way is a folder in `client/viewModi` with one definition file, found by its name:
 *
 *     // client/viewModi/table/table.view.ts
 *     export default defineListView({
 *       type: viewTypes.TABLE,
 *       component: () => import('./table-view').then(file => file.TableView),
 *       worksOffline: true,
 *     })
 *
 * The component gets a `ListViewContext` and loads its entries itself: all of them with `openListEntries`, or pages of
 * them from the store.
 */
import type { FunctionComponent } from 'preact'
import type { Observable, Stop } from '#client/core'
import type { FilterTree, ListEntry, NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { FieldTypeName } from '#shared/elements/element-categories'
import type { ListViewType, viewTypes } from '#shared/views/view-types'
import type { EntryRights } from '../entry-rights'
import type { LeftOutEntries, VisibleEntriesOptions } from '../open-list/collection-service'
import type { OpenListView } from '../open-view'

export interface ListViewDefinition {
  /** Graphs are no longer offered, but those that there are open. */
  type: ListViewType | typeof viewTypes.GRAPH
  component(): Promise<FunctionComponent<ListViewProps>>
  /** Without them the list offers to create them, and the view waits. */
  requiredFields?: readonly FieldTypeName[] | ((listElements: readonly ListElement[]) => readonly FieldTypeName[])
  /** Holds for lists that are kept on the device, too: without it the view only opens with a connection. */
  worksOffline?: boolean
  /** What people can set of such a view, in the dialog with its name. Changes show at once, and are saved with it. */
  settings?(): Promise<FunctionComponent<ViewSettingsProps>>
  /** False for what shows figures or questions instead of entries, such as a dashboard or a form. */
  showsEntries?: false
  /** Shows an open entry itself, so none opens beside it. */
  showsEntryDetails?: boolean
  /**
   * Brings its own tools. Else the list's screen offers views, search, filters, what makes a new entry, and what can be
   * done to selected ones.
   */
  fillsBar?: boolean
}
export const defineListView = (definition: ListViewDefinition): ListViewDefinition => definition

export interface ViewSettingsProps {
  view: OpenListView
  list: List
}
export interface ListViewProps {
  context: ListViewContext
}

/** What every view of a list is given. It stays the same for as long as the view is shown; its observables change. */
export interface ListViewContext {
  list$: Observable<List>
  listElements$: Observable<readonly ListElement[]>
  /** Its settings show at once what people arrange; `save` keeps that. */
  view: OpenListView
  /** What entries have to meet, the text of the search among it. Null while every entry passes. */
  filterTree$: Observable<FilterTree | null>
  selection: ListSelection
  rights: EntryRights
  commands: ListCommands
}

/** The selection of one list. A render that asks follows the answer. */
export interface ListSelection {
  isSelected(uuid: string): boolean
  /** By its box. One that is only open has an empty one. */
  isTicked(uuid: string): boolean
  tick(...uuids: readonly string[]): void
  hasTicked(): boolean
  areAllSelected(): boolean
  count(): number
  toggle(...uuids: readonly string[]): void
  /** Only these. */
  select(uuids: readonly string[]): void
  selectAll(): void
  clear(): void
  /** A tap on an entry selects it instead of opening it. */
  isModeActive(): boolean
}

/** What a view asks of the screen around it, and that of the view. */
export interface ListCommands {
  /** A new entry, as the button in the bar makes it: in the view, or in a dialog where the list says so. */
  createEntry(): void
  /**
   * Lets the view make new entries in place, also one that was asked for before it was there. `getValues`: with what
   * those begin that come from a dialog.
   */
  onCreateEntry(create: () => void, getValues?: () => NewEntry): Stop
  /** Absent while this client has no dialog that shows entries. */
  openEntry: ((entry: Pick<ListEntry, 'uuid' | 'shortId' | 'displayString'>) => void) | undefined
  /** At once, with the offer to bring them back. */
  archive(entries: readonly ListEntry[]): Promise<void>
  /** Shows what the filter hides. */
  clearFilter(): void
  /** Calls when more has changed than can be named: the view then loads anew what it shows, and keeps open editors. */
  onReloadNeeded(reload: () => void): Stop
  /** The entries that the view shows, in its order. Keys, the selection and whoever walks through them know no others. */
  setVisibleEntries(entries: readonly ListEntry[], options?: VisibleEntriesOptions): void
  /** For a view that hides entries by a rule of its own. Null: it shows whatever passes the filter. */
  setLeftOutEntries(leftOut: LeftOutEntries | null): void
  /** How many the list has, and how many of them pass the filter. */
  setCounts(counts: { total: number; filteredTotal: number }): void
}
