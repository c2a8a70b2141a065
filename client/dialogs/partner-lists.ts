import { joinNames, peek, type Scope } from '#client/core'
import type { ListElement } from '#contract/lists'
import { isPaired } from '#shared/elements/elements'

/** The other lists that refer back to the list of these fields, as they are called. Empty: none does. */
export function namePartnerLists(scope: Scope, elements: readonly ListElement[]): string {
  const lists = peek(scope.service('WorkspacesAndListsLiveCache').allListsById$)
  const names = elements.flatMap(element => {
    const id = isPaired(element) && element.elementData?.childList?.id
    return (id && id !== element.listId && lists[id]?.name) || []
  })
  return joinNames([...new Set(names)])
}
