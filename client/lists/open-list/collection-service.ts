/**
 * `CollectionService`: what is open on the screen: the list, its view, fields and filter, and the entries that the view
 * shows. The list's screen fills it, the views report into it, and everybody else reads it.
 * Loads nothing. A render that asks a getter follows the answer.
 */
import { ObservableValue, peek, type Stop, TavrikChangeCallbackMixin } from '#client/core'
import type { ListFilter } from '#client/filters'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import type { ListView } from '../open-view'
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

export function makeCollectionService() {
  const list = makeCell<List | null>(null)
  const view = makeFollowingCell<ListView>()
  const elements = makeCell<readonly ListElement[] | null>([])
  const filter = makeFollowingCell<ListFilter>()
  const savedFilters = makeCell<readonly ListFilter[] | null>([])
  const visibleEntries = makeCell<readonly ListEntry[]>([])
  const isLoading = makeCell(false)
  const countChanges = TavrikChangeCallbackMixin()
  const tellCounts = () => void countChanges.triggerChange()
  const count = makeCount(tellCounts)
  const filteredCount = makeCount(tellCounts)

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
    getFilterFor({ listId }: { listId: number | string | undefined }): ListFilter | null {
      const current = filter.get()
      return current?.listId === listId ? current : null
    },
    /** Also when the criteria of the filter change. */
    onSelectedFilterChanged: filter.onChange,

    getSavedFilters: savedFilters.get,
    setSavedFilters: savedFilters.set,
    onSavedFiltersChanged: savedFilters.onChange,

    /** In the order in which the view shows them. */
    getVisibleEntries: visibleEntries.get,
    setVisibleEntries: visibleEntries.set,
    onVisibleEntriesChanged: visibleEntries.onChange,

    /** Of the whole list. */
    countEntries: count.get,
    setEntriesCount: count.set,
    /** Of those that pass the filter. */
    countFilteredEntries: filteredCount.get,
    setFilteredEntriesCount: filteredCount.set,
    onEntryCountsChanged: countChanges.onChange,

    isCollectionLoading: isLoading.get,
    setCollectionLoadingTo: isLoading.set,
    onCollectionIsLoadingChanged: isLoading.onChange,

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
