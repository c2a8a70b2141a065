import { followEntries, isReadable } from '#client/controls'
import { allIdOf, getEntryDisplayString, type Observable, ObservableValue, type Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { formatSubentryPath, subentryKeysOf } from '#shared/entries/subentry-paths'
import type { DetailsState } from '../details-state'

export interface PathStep {
  key: string
  title: string
  onPress: () => void
}

/** With its place in the tree, where the field says so. */
export function getPathTitle(entry: ListEntry, list: List, element: ListElement | undefined): string {
  const path = element?.elementData?.showPath ? formatSubentryPath(entry[subentryKeysOf(element).path]) : ''
  return `${path} ${getEntryDisplayString(entry, list)}`.trim()
}
export const findSubentriesField = (elements: readonly ListElement[]): ListElement | undefined =>
  elements.find(({ elementcategory }) => elementcategory === elementcategoriesByName.Subentries.id)

const parentsOf = (entry: ListEntry, element: ListElement | undefined): readonly string[] =>
  (element && entry[subentryKeysOf(element).parents]) ?? []
/** Known before the entries above are loaded. */
export const hasParents = (entry: ListEntry, elements: readonly ListElement[]): boolean =>
  parentsOf(entry, findSubentriesField(elements)).length > 0

/** From the list through the entries above this one, the topmost first. */
export function followPath(
  scope: Scope,
  { list$, listEntry$, allElements$ }: DetailsState,
): Observable<readonly PathStep[]> {
  const urls = scope.service('TavrikUrlService')
  const element$ = scope.ComputedObservableValue(() => findSubentriesField(allElements$.getValue()))
  const uuids$ = scope.DistinctObservableValue(() => parentsOf(listEntry$.getValue(), element$.getValue()))
  const { entries$ } = followEntries(scope, {
    listId$: ObservableValue<number | undefined>(listEntry$.getValue().listId),
    uuids$,
  })
  const titleOf = (entry: ListEntry) => getPathTitle(entry, list$.getValue(), element$.getValue())
  return scope.ComputedObservableValue(() => {
    const list = list$.getValue()
    const openList = () => void urls.goToResourceState({ list })
    return [
      { key: list.uuid, title: list.name, onPress: openList },
      ...entries$
        .getValue()
        .filter(isReadable)
        .map(entry => ({
          key: entry.uuid,
          title: titleOf(entry),
          onPress: () => void urls.goToEntryState({ listShortId: list.shortId, entryAllId: allIdOf(entry) }),
        })),
    ]
  })
}
