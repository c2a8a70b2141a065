/** The page of a chat: all chats at the start, the open one beside them. On a phone the chat has the screen to itself. */
import './chat-page.css'

import { component, ObservableValue, peek, tavrikIsOnMobile, tavrikIsOnMobilePhone, text } from '#client/core'
import { NavigationBar } from '#client/navigation'
import { Button, DialogToggle, faceOf, load, People } from '#client/ui'
import type { Workspace } from '#contract/lists'
import type { User } from '#contract/users'
import { activityTypes } from '#shared/constants/data-model/activities'
import { MeetingButton } from '../meetings/meeting-button'
import { getFilterOfChat } from './chat'
import { ChatList } from './chat-list'
import { ChatView } from './chat-view'

const hasRoomForList = () => !tavrikIsOnMobile && innerWidth > 900

export const ChatPage = component<{ initialWorkspace: Workspace }>('tavrikChatPage', ({ initialWorkspace$ }, scope) => {
  const service = scope.service('ChatService')
  const dialogs = scope.service('TavrikUiDialogService')
  const docked = scope.service('DockedChatsService')
  const cache = scope.service('WorkspacesAndListsLiveCache')
  const initial = peek(initialWorkspace$)
  const workspaceId = initial.id
  const place = { workspaceId }
  const workspace$ = scope.ComputedObservableValue(() => cache.allWorkspacesById$.getValue()[workspaceId] ?? initial)
  const chat$ = scope.ComputedObservableValue(() =>
    service.chats$.getValue().find(each => each.workspaceId === workspaceId && !each.listId),
  )
  const isWide$ = ObservableValue(hasRoomForList())
  scope.listen(window, 'resize', () => isWide$.setValue(hasRoomForList()))
  let showPanel = () => {}
  scope.own(
    isWide$.stream(isWide => {
      showPanel()
      showPanel = isWide ? docked.replaceChatPanel() : () => {}
    }),
  )
  scope.own(() => showPanel())
  // It stands here in full, so its window goes.
  docked.undockChatForResource(place)

  const members = scope.service('TavrikStore').workspaceUsers({ workspaceId })
  const people = load(scope, () => members.load())
  scope.own(members.subscribe(people.reload))
  const people$ = scope.ComputedObservableValue((): readonly User[] => {
    const state = people.state$.getValue()
    return state.at === 'loaded' ? state.value : []
  })

  const drawTools = () => {
    return (
      <>
        {!tavrikIsOnMobilePhone && <People people={people$.getValue().map(faceOf)} />}
        <MeetingButton workspace={workspace$.getValue()} />
        <DialogToggle opens={() => dialogs.createDialog('ChatSearchDialog', { place })}>
          <Button kind="quiet" icon="search" label={text('CHATS.SEARCH_MESSAGES')} />
        </DialogToggle>
        <DialogToggle opens={() => dialogs.createDialog('ChatEnrichmentsDialog', { place })}>
          <Button kind="quiet" icon="files" label={text('CHATS.FILES')} />
        </DialogToggle>
      </>
    )
  }
  const createdIn$ = ObservableValue([activityTypes.CREATED_IN.WORKSPACE])
  const activitiesFilter$ = ObservableValue<number>(getFilterOfChat({ workspace: initial }))

  return () => (
    <main class="ui-sheet">
      <div class="ui-split tavrik-chat-page">
        {isWide$.getValue() && (
          <nav class="ui-panel tavrik-chat-page__list" aria-label={text('CHATS')}>
            <header class="ui-bar">
              <h2 class="ui-bar__title">{text('CHATS')}</h2>
              <span class="ui-push" />
              <DialogToggle opens={() => dialogs.createDialog('StartNewChatDialog')}>
                <Button kind="quiet" icon="pencil-plus" label={text('NEW_CHAT')} />
              </DialogToggle>
            </header>
            <ChatList chats$={service.chatsForSelectedOrganization$} selected$={chat$} />
          </nav>
        )}
        <section class="tavrik-chat-page__room">
          <NavigationBar hasLine>{drawTools()}</NavigationBar>
          <ChatView
            workspace$={workspace$}
            createdIn$={createdIn$}
            activitiesFilter$={activitiesFilter$}
            isPrimaryScroller
          />
        </section>
      </div>
    </main>
  )
})
