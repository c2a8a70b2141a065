import { peek, type Scope } from '#client/core'

/** Lets somebody who is not in the list yet join it. Undefined where the user may not. */
export function findInvitation(scope: Scope, listId: number | undefined) {
  const appConfig = scope.service('appConfig')
  const list = peek(scope.service('WorkspacesAndListsLiveCache').allListsById$)[listId ?? Number.NaN]
  const addMember =
    list && appConfig.getInContext('canListBeShared', { list }) ? appConfig.getInContext('addListMember') : null
  return addMember && list
    ? (typed: string, containerKey: string) => addMember({ list, search: typed.trim(), containerKey })
    : undefined
}
