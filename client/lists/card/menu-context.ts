/*
 * Combines the entry, its list, the rights, the tags and whether the user follows the entry into
 * one observable for the card menu. All but the following is read from observables at hand; that
 * is asked of the subscription service, at once and again after each change it reports, and
 * arrives later through `isFollowed$`.
 */
import { type Observable, ObservableValue, peek, type Scope } from '#client/core'
import type { ListEntry } from '#contract/entries'
import type { CardList } from './card-list'
import type { CardMenuContext } from './card-menu'

/** What the actions of an entry depend on, for as long as they are offered. */
export function followMenuContext(
  scope: Scope,
  cards: CardList,
  entry$: Observable<ListEntry>,
): Observable<CardMenuContext> {
  const injector = scope.service('Injector')
  // Undefined until an answer has come, and for good where the entry has no id or subscriptions
  // aren't supported. `following` is then undefined too.
  const isFollowed$ = ObservableValue<boolean | undefined>(undefined)
  const { listId, id } = peek(entry$)

  const subscriptions = scope.service('SubscriptionService')

  if (id !== undefined && scope.service('appConfig').get('supportsListEntrySubscriptions')) {
    const update = () =>
      void subscriptions.isUserSubscribedToEntry(listId, id).then(
        isFollowed => isFollowed$.setValue(isFollowed),
        // Without an answer it is not offered.
        () => {},
      )
    update()
    scope.own(subscriptions.onChange(update))
  }
  // Leaves `isFollowed$` alone, which changes only when `update` asks again. The casts of `id`
  // hold because this is handed out only after an answer, and without an id nothing is asked.
  const toggleFollowing = () =>
    peek(isFollowed$)
      ? subscriptions.unsubscribeMeFromEntry(listId, id as number)
      : subscriptions.subscribeMeToEntry(listId, id as number)

  return scope.ComputedObservableValue(() => {
    const isFollowed = isFollowed$.getValue()
    const { canCreate$, canEdit$, canArchive$ } = cards.rights
    return {
      injector,
      list: cards.list$.getValue(),
      listElements: cards.listElements$.getValue(),
      entry: entry$.getValue(),
      rights: { canCreate: canCreate$.getValue(), canEdit: canEdit$.getValue(), canArchive: canArchive$.getValue() },
      tags: cards.tags$.getValue(),
      following: isFollowed === undefined ? undefined : { isFollowed, toggle: toggleFollowing },
    }
  })
}
