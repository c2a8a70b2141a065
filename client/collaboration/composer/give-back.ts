import { delay } from 'es-toolkit'
import { type Observable, peek, type Scope } from '#client/core'
import { showGoneToast } from '#client/shell'
import { TavrikError } from '#shared/errors/errors'
import type { ComposerState } from './composer-state'

/** In milliseconds. A chat closes as soon as its user may no longer read it, and its folder leaves this device later. */
const timeToSettle = 2000
const endsAccess: readonly string[] = ['NOT_FOUND', 'FORBIDDEN']

/**
 * An entry, a list or a folder can go while somebody writes there. The draft is stored for the line of that place, which
 * nothing shows any more: so a notice gives the words back.
 */
export function giveBackWhenGone(scope: Scope, { message$, listEntry$, list$, workspace$ }: ComposerState): void {
  const store = scope.service('TavrikStore')
  const ToastService = scope.service('ToastService')
  const { isAuthenticated } = scope.service('AuthenticationService')

  // Once it is gone, nothing names it any more.
  let place = readPlace()
  for (const part$ of [listEntry$, list$, workspace$])
    scope.own(
      (part$ as Observable<unknown>).onChange(part => {
        if (part) place = readPlace()
      }),
    )
  function readPlace() {
    const entry = peek(listEntry$)
    return { entry, listId: entry?.listId ?? peek(list$)?.id, workspaceId: peek(workspace$)?.id }
  }

  /** The list, too: its entries may leave this device later than the list itself. */
  function loadPlace(): Promise<unknown> {
    const { entry, listId, workspaceId } = place
    return Promise.all([
      entry && store.entry({ listId: entry.listId, uuid: entry.uuid }).load(),
      listId && store.list({ id: listId }).load(),
      !listId && workspaceId && store.workspace({ id: workspaceId }).load(),
    ])
  }
  async function isGone(): Promise<boolean> {
    for (const wait of [0, timeToSettle]) {
      await delay(wait)
      const key = await loadPlace().then(
        () => undefined,
        error => TavrikError.from(error).key,
      )
      if (key && endsAccess.includes(key)) return true
    }
    return false
  }
  scope.own(() => {
    const words = peek(message$).trim()
    if (words && isAuthenticated()) void isGone().then(is => is && showGoneToast({ ToastService }, { words }))
  })
}
