/**
 * `CollectionService`: what is open on the screen: the list, its view, fields and filter, and the entries that the view
 * shows. The list's screen fills it, the views report into it, and everybody else reads it.
 * Loads nothing. A render that asks a getter follows the answer.
 */
import { ObservableValue, peek, type Stop, TavrikChangeCallbackMixin } from '#client/core'
import type { ListFilter } from '#client/filters'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { type FilterTerm, isFilterEmpty } from '#shared/filters/filter-tree'
import type { OpenListView } from '../open-view'
import {
  type DisplayStringContainer,
  type DisplayStringOptions,
  getDisplayStringContainer,
  getIconClassNamesForElementcategory,
  getIconClassNamesForListElement,
  getListEntryUpdateOrCreateParams,
  getNonEmptyElements,
} from './entry-helpers'

export type CollectionService = ReturnType<typeof makeCollectionService>

declare module '#client/core' {
  interface Services {
    CollectionService: CollectionService
  }
}

interface Cell<T> {
  get(): T
  /** Without following it. */
  peek(): T
  /** Tells its followers each time, also of the same value: it may have changed inside. */
  set(value: T): void
  onChange(callback: (value: T) => void): Stop
}

function makeCell<T>(initial: T): Cell<T> {
  const value$ = ObservableValue(initial)
  const changes = TavrikChangeCallbackMixin<T>()
  return {
    get: () => value$.getValue(),
    peek: () => peek(value$),
    set(value) {
      value$.setValue(value)
      changes.triggerChange(value)
    },
    onChange: changes.onChange,
  }
}

/** For what tells of changes of its own: setting it again passes them on, until another takes its place. */
function makeFollowingCell<T extends { onChange(callback: () => void): Stop }>(): Cell<T | null> {
  const cell = makeCell<T | null>(null)
  let stop: Stop | undefined
  return {
    ...cell,
    set(value) {
      stop?.()
      stop = value?.onChange(() => cell.set(value))
      cell.set(value)
    },
  }
}

/** Tells only of another number. */
function makeCount(tell: () => void) {
  const count$ = ObservableValue(0)
  return {
    get: () => count$.getValue(),
    set(count: number) {
      if (count === peek(count$)) return
      count$.setValue(count)
      tell()
    },
  }
}

/** What a view says of the entries that it shows. */
export interface VisibleEntriesOptions {
  /** Those that pass the filter. The others among them are folded away. */
  matching?: readonly ListEntry[]
  /** Whether more of them are still to be loaded: they count as shown. */
  isPartial?: boolean
}

/** Entries that pass the filter and that the view leaves out by itself, such as done tasks. */
export interface LeftOutEntries {
  /** All others meet these. */
  terms: readonly FilterTerm[]
  count: number
}

export function makeCollectionService() {
  const list = makeCell<List | null>(null)
  const view = makeFollowingCell<OpenListView>()
  const elements = makeCell<readonly ListElement[] | null>([])
  const filter = makeFollowingCell<ListFilter>()
  const savedFilters = makeCell<readonly ListFilter[] | null>([])
  const visibleEntries = makeCell<readonly ListEntry[]>([])
  let visibleOptions: VisibleEntriesOptions = {}
  let folded: ReadonlySet<string> | undefined
  const leftOut = makeCell<LeftOutEntries | null>(null)
  const isLoading = makeCell(false)
  const openEntry$ = ObservableValue<ListEntry | null>(null)
  const countChanges = TavrikChangeCallbackMixin()
  const tellCounts = () => void countChanges.triggerChange()
  const count = makeCount(tellCounts)
  const filteredCount = makeCount(tellCounts)

  const getFilterFor = ({ listId }: { listId: number | string | undefined }): ListFilter | null => {
    const current = filter.get()
    return current?.listId === listId ? current : null
  }
  const countSelectableEntries = () => Math.max(0, filteredCount.get() - (leftOut.get()?.count ?? 0))

  const indexOfEntry = (entry: Pick<ListEntry, 'id' | 'uuid'> | null | undefined): number =>
    entry ? visibleEntries.get().findIndex(({ uuid }) => uuid === entry.uuid) : -1

  return {
    getList: list.get,
    setList: list.set,
    onSelectedListChanged: list.onChange,

    getView: view.get,
    setView: view.set,
    /** Also when the view's own settings change. */
    onSelectedViewChanged: view.onChange,

    getElements: elements.get,
    setElements: elements.set,
    onSelectedListElementsChanged: elements.onChange,

    getFilter: filter.get,
    setFilter(next: ListFilter | null): void {
      if (next !== filter.peek()) filter.set(next)
    },
    /** Null while another list is open. */
    getFilterFor,
    /** What "all" entries pass: the filter, and what the view itself asks of them. */
    getSelectableFilter({ listId }: { listId: number | string | undefined }): FilterTree | null {
      const tree = getFilterFor({ listId })?.buildFilterCriteria() ?? null
      const { terms } = leftOut.get() ?? {}
      if (!terms || list.get()?.id !== listId) return tree
      return { AND: { TERMS: terms, ...(isFilterEmpty(tree) ? {} : tree) } }
    },
    /** Also when the criteria of the filter change. */
    onSelectedFilterChanged: filter.onChange,

    getSavedFilters: savedFilters.get,
    setSavedFilters: savedFilters.set,
    onSavedFiltersChanged: savedFilters.onChange,

    /** In the order in which the view shows them. */
    getVisibleEntries: visibleEntries.get,
    setVisibleEntries(entries: readonly ListEntry[], options: VisibleEntriesOptions = {}): void {
      visibleOptions = options
      folded = undefined
      visibleEntries.set(entries)
    },
    onVisibleEntriesChanged: visibleEntries.onChange,
    /** With those that the view has still to load. */
    countVisibleEntries(): number {
      const visible = visibleEntries.get()
      const { matching = visible, isPartial = false } = visibleOptions
      return visible.length + (isPartial ? Math.max(0, countSelectableEntries() - matching.length) : 0)
    },
    /** The uuids of those that pass the filter and lie in a folded group or branch, or outside of the view's tree. */
    findFoldedEntries(): ReadonlySet<string> {
      const visible = visibleEntries.get()
      const { matching = visible } = visibleOptions
      if (folded) return folded
      const shown = new Set(matching === visible ? [] : visible.map(({ uuid }) => uuid))
      folded = new Set(matching === visible ? [] : matching.flatMap(({ uuid }) => (shown.has(uuid) ? [] : uuid)))
      return folded
    },
    setLeftOutEntries: leftOut.set,
    onLeftOutEntriesChanged: leftOut.onChange,

    /** Of the whole list. */
    countEntries: count.get,
    setEntriesCount: count.set,
    /** Of those that pass the filter. */
    countFilteredEntries: filteredCount.get,
    setFilteredEntriesCount: filteredCount.set,
    onEntryCountsChanged: countChanges.onChange,
    /** How many "all" entries are. */
    countSelectableEntries,

    isCollectionLoading: isLoading.get,
    setCollectionLoadingTo: isLoading.set,
    onCollectionIsLoadingChanged: isLoading.onChange,

    /** Of the open list, beside it, as it was when it was opened. */
    openEntry$: openEntry$.readOnly(),
    setOpenEntry: (entry: ListEntry | null): void => openEntry$.setValue(entry),

    indexOfEntry,
    /** After an entry that is not in sight comes the first one. */
    getNextEntry: (entry: ListEntry): ListEntry | null => visibleEntries.get()[indexOfEntry(entry) + 1] ?? null,
    getPreviousEntry: (entry: ListEntry): ListEntry | null => visibleEntries.get()[indexOfEntry(entry) - 1] ?? null,

    getNonEmptyElements,
    getIconClassNamesForElementcategory,
    getIconClassNamesForListElement,
    getDisplayStringContainer,
    getDisplayString: ({ listEntry, ...options }: DisplayStringOptions & { listEntry: Partial<ListEntry> }): string =>
      getDisplayStringContainer(listEntry.displayString, listEntry.id, options).displayString,
    getListEntryUpdateOrCreateParams,
  }
}

export type { DisplayStringContainer }
