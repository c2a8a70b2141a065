/**
 * The filter with which a view opens: terms of its own, a saved filter, or none. Everybody reads and writes it here.
 * Always true: whoever opens a shared view has the same entries before them, so it names no filter that only one person
 * can read.
 */
import { isEqual } from 'es-toolkit'
import type { ListFilter } from '#client/filters'
import { type FilterTree, isFilterEmpty } from '#shared/filters/filter-tree'
import type { OpenListView } from '../open-view'

export type FilterOfView =
  | { type: 'none' }
  | { type: 'terms'; filterTree: FilterTree }
  /** Nobody may have it any more. */
  | { type: 'saved'; filterId: number }

export type FilterSettings = { filter?: FilterTree | null; filterId?: number | null }

export function readFilterOfView(settings: OpenListView['settings'] | undefined): FilterOfView {
  const { filter, filterId } = (settings ?? {}) as FilterSettings
  if (typeof filterId === 'number') return { type: 'saved', filterId }
  return filter && !isFilterEmpty(filter) ? { type: 'terms', filterTree: filter } : { type: 'none' }
}

export function isFilterOfView(settings: OpenListView['settings'] | undefined, filter: ListFilter): boolean {
  const present = readFilterOfView(settings)
  if (present.type === 'saved') return present.filterId === filter.id
  const tree = filter.buildFilterCriteria()
  if (present.type === 'none') return isFilterEmpty(tree)
  // What a view keeps of a saved filter also has the terms that have no value yet.
  return [tree, filter.serializeToJSON().filterTree].some(terms => isEqual(present.filterTree, terms))
}

/** Shows at once; `save` of the view keeps it. */
export function setFilterOfView(view: OpenListView, filter: ListFilter | null): void {
  const isReadable = filter?.id !== undefined && (filter.isPublic || !view.isPublic)
  const tree = filter?.buildFilterCriteria() ?? null
  const settings: FilterSettings = isReadable
    ? { filter: null, filterId: filter.id }
    : { filter: isFilterEmpty(tree) ? null : tree, filterId: null }
  view.extendSettings(settings)
}
