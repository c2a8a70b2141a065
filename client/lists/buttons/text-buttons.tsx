/** What the bar says about the open list. One that has nothing to say takes no room. */
import { component, type Observable, peek, text } from '#client/core'
import { Button, DialogToggle, findDialog, load, MenuToggle, tip } from '#client/ui'
import type { List } from '#contract/lists'

type OfList = { list$: Observable<List> }

export const ListSubscriptionTextbutton = component<OfList>('tavrikListSubscriptionTextbutton', ({ list$ }, scope) => {
  if (!scope.service('appConfig').get('supportsListSubscriptions') || scope.service('AuthenticationService').isGuest())
    return () => null
  const subscriptions = scope.service('SubscriptionService')
  const id$ = scope.ComputedObservableValue(() => list$.getValue().id)
  const subscription = load(scope, [id$], subscriptions.isUserSubscribedToList)
  scope.own(subscriptions.onChange(subscription.reload))
  const unsubscribe = () => void subscriptions.unsubscribeMeFromList(peek(id$))

  return () => {
    const state = subscription.state$.getValue()
    if (state.at !== 'loaded' || !state.value) return null
    return (
      <MenuToggle
        heading={text('LIST_UNSUBSCRIBE_DROPDOWN.HEADING')}
        items={() => [{ title: text('PLACES.UNSUBSCRIBE'), icon: 'bell-off', onPress: unsubscribe }]}
      >
        <Button
          kind="quiet"
          icon="bell"
          {...tip(text('LIST_UNSUBSCRIBE_DROPDOWN.IS_SUBSCRIBED', { list: list$.getValue().name }))}
        >
          <span class="ui-word">{text('SUBSCRIBED')}</span>
        </Button>
      </MenuToggle>
    )
  }
})

/** A calendar outside and the list are kept alike. */
export const ListCalendarSyncTextbutton = component<OfList>('tavrikListCalendarSyncTextbutton', ({ list$ }, scope) => {
  const settings = scope.service('appConfig').get('supportsListAddon.calendarSync')
    ? findDialog(scope, 'CalendarSyncAddonSettingsDialog')
    : undefined
  return () =>
    settings &&
    Boolean(list$.getValue().settings?.calendarSync) && (
      <DialogToggle opens={() => settings({ list: peek(list$) })}>
        <Button kind="quiet" icon="refresh" {...tip(text('LIST_ADD_ONS.CALENDAR_SYNC.NAME'))}>
          <span class="ui-word">{text('SYNCHRONIZED')}</span>
        </Button>
      </DialogToggle>
    )
})

/** Where nothing opens behind it, it only says so. Strangers are here because of it. */
export const ListPublicTextButton = component<OfList>('tavrikListPublicTextButton', ({ list$ }, scope) => {
  const { get, getInContext } = scope.service('appConfig')
  const isGuest = scope.service('AuthenticationService').isGuest()
  const makeDialog = get('supportsPublicListAccess') ? getInContext('PublishListDialog') : null
  return () => {
    if (isGuest || !list$.getValue().isPublic) return null
    if (!makeDialog) return <span class="ui-meta">{text('PUBLISHED')}</span>
    return (
      <DialogToggle opens={() => makeDialog({ list: peek(list$) })}>
        <Button kind="quiet" icon="world">
          <span class="ui-word">{text('PUBLISHED')}</span>
        </Button>
      </DialogToggle>
    )
  }
})
