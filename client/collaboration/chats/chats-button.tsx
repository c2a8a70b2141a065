import { component, type Observable, text } from '#client/core'
import { Button, Count } from '#client/ui'
import type { List } from '#contract/lists'

/** What is new is heard, too. */
const withCount = (name: string, count: number) => (count > 0 ? `${name} ${count}` : name)

/** Opens all chats, and says in how many of them there is something new. */
export const ChatsButton = component('tavrikChatsButton', (_, scope) => {
  const { numberOfChatsForSelectedOrganizationWithNotifications$: news$ } = scope.service('ChatService')
  const { showChats } = scope.service('OpenChatService')
  const { isRegistered$ } = scope.service('AuthenticationService')
  return () =>
    isRegistered$.getValue() && (
      <Button
        kind="quiet"
        class="tavrik-chats-button"
        data-onboarding-anchor-id="tavrik-navigation:chats"
        icon="message-circle"
        label={text('CHATS')}
        aria-label={withCount(text('CHATS'), news$.getValue())}
        onPress={() => void showChats()}
      >
        {news$.getValue() > 0 ? <Count value={news$.getValue()} isNew /> : undefined}
      </Button>
    )
})

/** In the bar of a list: its chat, and what is new there. */
export const ListChatButton = component<{ list$: Observable<List> }>('tavrikListChatTextbutton', ({ list$ }, scope) => {
  const service = scope.service('ChatService')
  const { openChat } = scope.service('OpenChatService')
  const { isRegistered$ } = scope.service('AuthenticationService')
  const chat$ = scope.ComputedObservableValue(() => {
    const { id } = list$.getValue()
    return service.chats$.getValue().find(chat => chat.listId === id && !chat.listEntryUuid)
  })
  return () => {
    if (!isRegistered$.getValue()) return null
    const total = service.notificationCountsPerChat$.getValue()[chat$.getValue()?.uuid ?? '']?.total ?? 0
    return (
      <Button
        kind="quiet"
        icon="message-circle"
        label={text('CHAT')}
        aria-label={withCount(text('CHAT'), total)}
        onPress={() => void openChat({ list: list$.getValue() }).catch(service.tellFailure)}
      >
        {total > 0 ? <Count value={total} isNew /> : undefined}
      </Button>
    )
  }
})
