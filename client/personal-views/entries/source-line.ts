import type { Scope } from '#client/core'
import type { List } from '#contract/lists'
import { nameWithFolder } from '#shared/places/names'

/** On a card among those of other lists: where it comes from. */
export function makeSourceLine(scope: Scope) {
  const { allWorkspaces$ } = scope.service('WorkspacesAndListsLiveCache')
  return ({ list }: { list: List }) => [
    { text: nameWithFolder(list, allWorkspaces$.getValue()), color: list.iconColor || null },
  ]
}
