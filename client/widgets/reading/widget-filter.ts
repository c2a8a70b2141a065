/** The filters of widgets: over what lists have in common, or over the fields of the one list of the dashboard. */
import type { Scope } from '#client/core'
import { openUnderNotice, type PartialResult, partialResult } from '#client/ui'
import type { FilterTree } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { combineFilterTrees } from '#shared/filters/filter-tree'
import type { Dashboard } from '../framework/widgets'

export type FilterFor = (list: List, listElements: readonly ListElement[]) => FilterTree | null

/** What the entries of a list have to meet. Read in a computed value, it follows the dashboard. */
export function readWidgetFilter(scope: Scope, dashboard: Dashboard, tree: FilterTree | null | undefined): FilterFor {
  if (dashboard.scope === 'listView') {
    const filter = combineFilterTrees(dashboard.filterTree$?.getValue(), tree)
    return () => filter
  }
  const { concretizeVirtualFilterTree } = scope.service('VirtualElementsService')
  const virtualElements = dashboard.virtualElements$.getValue() ?? []
  return (list, listElements) =>
    concretizeVirtualFilterTree({ virtualFilterTree: tree, virtualElements, list, listElements })
}

/** Opens the entries behind a part of a widget: those of its lists that meet its own filter and the part's. */
export function showEntriesOf(
  dashboard: Dashboard,
  own: FilterTree | null | undefined,
  part: FilterTree | null,
  lists: readonly List[],
): void {
  dashboard.showEntries({ filter: combineFilterTrees(own, part), listIds: lists.flatMap(({ id }) => id ?? []) })
}

export const settingOf = <T>(settings: Readonly<Record<string, unknown>> | null | undefined, key: string) =>
  settings?.[key] as T | null | undefined

export interface ListWithFields {
  list: List
  listId: number
  elements: readonly ListElement[]
}
/** Those of these lists of a dashboard whose fields are known. Null until all of them have answered or failed. */
export function readLists(dashboard: Dashboard, lists: readonly List[]): PartialResult<ListWithFields[]> | null {
  const result = dashboard.fields$.getValue()
  if (!result) return null
  const fields = openUnderNotice(result)
  // Without a number: the lists themselves are not known.
  const missing = result.missing.filter(({ listId }) => listId === undefined || lists.some(({ id }) => id === listId))
  const found = lists.flatMap(list => {
    const elements = list.id === undefined ? undefined : fields[list.id]
    return elements?.length ? [{ list, listId: list.id, elements }] : []
  })
  return partialResult(found, { missing, retry: result.retry })
}
