import { component, keepTrying, type Observable, ObservableValue, peek, text } from '#client/core'
import { Button, tip } from '#client/ui'
import type { ListEntry } from '#contract/entries'

/** Whoever follows an entry is told what happens to it. */
export const FollowButton = component<{ listEntry$: Observable<ListEntry> }>(
  'tavrikFollowButton',
  ({ listEntry$ }, scope) => {
    const isOffered =
      scope.service('appConfig').get('supportsListEntrySubscriptions') &&
      !scope.service('AuthenticationService').isGuest()
    if (!isOffered) return () => null
    const subscriptions = scope.service('SubscriptionService')
    const isSubscribed$ = ObservableValue(false)
    const update = keepTrying(scope, async () => {
      const { listId, id, deprecated_at } = peek(listEntry$)
      const answer = deprecated_at ? false : await subscriptions.isUserSubscribedToEntry(listId, id)
      if (!scope.isEnded) isSubscribed$.setValue(answer)
    })
    update()
    scope.own(subscriptions.onChange(update))
    const toggle = () => {
      const { listId, id, deprecated_at } = peek(listEntry$)
      if (id === undefined) return
      if (peek(isSubscribed$)) void subscriptions.unsubscribeMeFromEntry(listId, id)
      else if (!deprecated_at) void subscriptions.subscribeMeToEntry(listId, id)
    }
    return () => {
      const isSubscribed = isSubscribed$.getValue()
      const isDisabled = !isSubscribed && Boolean(listEntry$.getValue().deprecated_at)
      const word = text(isSubscribed ? 'ENTRY_DETAILS.FOLLOWING' : 'ENTRY_DETAILS.FOLLOW')
      return (
        <Button
          kind="quiet"
          icon={isSubscribed ? 'bell-check' : 'bell'}
          // The word is hidden where there is little room.
          aria-label={word}
          aria-pressed={isSubscribed}
          disabled={isDisabled}
          {...tip(isDisabled ? text('ENTRY_DETAILS.RESTORE_BEFORE_FOLLOWING') : undefined)}
          onPress={toggle}
        >
          <span class="tavrik-follow__word">{word}</span>
        </Button>
      )
    }
  },
)
