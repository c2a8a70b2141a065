/**
 * What happens when more has changed than the store can name. One's own doing, and what came with a new copy of the list, is
 * loaded at once; somebody else's is offered, so that the list does not jump while people read.
 */
import { type CallbackSet, type Observable, peek, type Scope, text } from '#client/core'
import type { List } from '#contract/lists'
import type { User } from '#contract/users'

export function followReloads(scope: Scope, list$: Observable<List>, reloads: CallbackSet<void>): void {
  const { id: listId } = peek(list$)
  const toasts = scope.service('ToastService')
  const users = scope.service('AuthenticationService')
  const uniqueKey = `tavrik-offer-to-reload-entries-of-list-${listId}`
  const reload = () => reloads.triggerChange()

  function offer({ fullname }: User): void {
    const toast = toasts.create({
      uniqueKey,
      title: text('LIST_SYNCHRONIZATION.RELOAD_LIST'),
      message: fullname
        ? text('LIST_SYNCHRONIZATION.MANY_ENTRIES_CHANGED_BY_USER', { user: fullname })
        : text('LIST_SYNCHRONIZATION.MANY_ENTRIES_CHANGED'),
      showReloadButton: true,
      onReloadButtonClicked: reload,
      onClick: false,
    })
    scope.own(() => toast.dismiss())
  }
  const store = scope.service('TavrikStore')
  scope.own(
    store
      .entries({ listId: listId })
      .onReloadNeeded(user => (user && user.id !== users.getCurrentUserId() ? offer(user) : reload())),
  )
}
