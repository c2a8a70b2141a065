import type { Scope } from '#client/core'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesById } from '#shared/elements/element-categories'

/** The list whose entries a field refers to. Subentries and dependencies stay in their own. */
export async function findChildList(scope: Scope, element: ListElement): Promise<List> {
  const cache = scope.service('WorkspacesAndListsLiveCache')
  const isOfOtherList = elementcategoriesById[element.elementcategory]?.name === 'References'
  const { childListUUID, childList } = element.elementData ?? {}
  if (!isOfOtherList) return cache.getList({ id: element.listId })
  return cache.getList(childListUUID ? { uuid: childListUUID } : { id: childList?.id })
}
