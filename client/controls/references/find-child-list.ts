import type { Observable, Scope } from '#client/core'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesById } from '#shared/elements/element-categories'

function identifyChildList({ elementcategory, elementData, listId }: ListElement): { uuid?: string; id?: number } {
  const isOfOtherList = elementcategoriesById[elementcategory]?.name === 'References'
  const { childListUUID, childList } = elementData ?? {}
  if (!isOfOtherList) return { id: listId }
  return childListUUID ? { uuid: childListUUID } : { id: childList?.id }
}

/** The list whose entries a field refers to. Subentries and dependencies stay in their own. */
export const findChildList = async (scope: Scope, element: ListElement): Promise<List> =>
  scope.service('WorkspacesAndListsLiveCache').getList(identifyChildList(element))

/** Whether it is among the lists that the user sees: somebody may give access to it meanwhile, or take it away. */
export function followChildList(scope: Scope, element: ListElement): Observable<boolean> {
  const { allLists$ } = scope.service('WorkspacesAndListsLiveCache')
  const { uuid, id } = identifyChildList(element)
  return scope.DistinctObservableValue(() =>
    allLists$.getValue().some(list => (uuid ? list.uuid === uuid : list.id === id)),
  )
}
