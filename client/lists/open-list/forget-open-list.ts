import type { CollectionService } from './collection-service'

/** Nobody takes what is left of one list for another one's. */
export function forgetOpenList(collection: CollectionService): void {
  collection.setList(null)
  collection.setView(null)
  collection.setElements(null)
  collection.setFilter(null)
  collection.setSavedFilters(null)
  collection.setVisibleEntries([])
  collection.setLeftOutEntries(null)
  collection.setEntriesCount(0)
  collection.setFilteredEntriesCount(0)
}
