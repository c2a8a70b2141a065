/**
 * The filter that the user made in a view and nobody saved. It outlives a reload of the page, and ends when the list is
 * left, as it does without a reload.
 */
import { type Injector, type ItemStorage, peek } from '#client/core'
import { type FilterJSON, ListFilter } from '#client/filters'
import type { List, ListElement } from '#contract/lists'

const storageKey = 'tavrik-open-filter'

interface KeptFilter {
  userId: number | undefined
  viewUuid: string
  filter: FilterJSON
}

const userIdOf = (injector: Injector) => peek(injector.get('AuthenticationService').currentUser$)?.id

export const forgetFilter = (storage: ItemStorage): void => storage.removeItem(storageKey)

export function keepFilter(injector: Injector, viewUuid: string, filter: ListFilter): void {
  const kept: KeptFilter = { userId: userIdOf(injector), viewUuid, filter: filter.serializeToJSON() }
  injector.get('SessionStorageService').setItem(storageKey, JSON.stringify(kept))
}

function readKept(injector: Injector): Partial<KeptFilter> {
  try {
    return JSON.parse(injector.get('SessionStorageService').getItem(storageKey) ?? '{}') ?? {}
  } catch {
    return {} // Written by another version.
  }
}

export function findKeptFilter(
  injector: Injector,
  { list, listElements, viewUuid }: { list: List; listElements: readonly ListElement[]; viewUuid: string },
): ListFilter | null {
  const kept = readKept(injector)
  const isMeant = kept.filter?.listId === list.id && kept.viewUuid === viewUuid && kept.userId === userIdOf(injector)
  return isMeant ? ListFilter.deserializeFromJSON(kept.filter, listElements) : null
}
