import { peek, type Scope } from '#client/core'
import { tellGone } from '#client/shell'
import { TavrikError } from '#shared/errors/errors'
import type { ComposerState } from './composer-state'

const endsAccess: readonly string[] = ['NOT_FOUND', 'FORBIDDEN']

/**
 * An entry, a list or a folder can go while somebody writes there. The draft is stored for the line of that place, which
 * nothing shows any more: so a notice gives the words back.
 */
export function giveBackWhenGone(scope: Scope, { message$, listEntry$, list$, workspace$ }: ComposerState): void {
  const store = scope.service('TavrikStore')
  const ToastService = scope.service('ToastService')
  const { isAuthenticated } = scope.service('AuthenticationService')

  /** The list, too: its entries may leave this device later than the list itself. */
  function loadPlace(): Promise<unknown> {
    const entry = peek(listEntry$)
    const listId = entry?.listId ?? peek(list$)?.id
    const workspaceId = peek(workspace$)?.id
    return Promise.all([
      entry && store.entry({ listId: entry.listId, uuid: entry.uuid }).load(),
      listId && store.list({ id: listId }).load(),
      !listId && workspaceId && store.workspace({ id: workspaceId }).load(),
    ])
  }
  scope.own(() => {
    const words = peek(message$).trim()
    if (!words || !isAuthenticated()) return
    loadPlace().catch(error => {
      if (endsAccess.includes(TavrikError.from(error).key)) tellGone({ ToastService }, { words })
    })
  })
}
