import { component, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog, ListSection, SwitchRow } from '#client/ui'

interface SectionProps {
  workspaceId?: number | undefined
  listId?: number | undefined
  listEntryUuid?: string | undefined
}

/** What one chat tells of, and what of it the user is alerted to. */
export const ChatNotificationSettingsSection = component<SectionProps>(
  'tavrikChatNotificationSettingsSection',
  ({ workspaceId$, listId$, listEntryUuid$ }, scope) => {
    const service = scope.service('ChatService')
    const chat$ = scope.ComputedObservableValue(() => {
      const workspaceId = workspaceId$.getValue()
      const listId = listId$.getValue()
      const listEntryUuid = listEntryUuid$.getValue()
      // The chats themselves are followed, too: `findChat` looks among those that are there now.
      service.chats$.getValue()
      if (!workspaceId && !listId) return undefined
      return service.findChat(workspaceId ? { workspaceId } : { listId, listEntryUuid })
    })
    const canTellEntries = () => {
      const chat = chat$.getValue()
      if (!chat || service.isChatHidden(chat) || chat.listEntryUuid) return false
      return Boolean(chat.listId) || scope.service('appConfig').get('supportsListsInWorkspaceChats')
    }
    return () => {
      const chat = chat$.getValue()
      if (!chat) return <p class="ui-muted">{text('CHATS.NO_SETTINGS')}</p>
      const { uuid } = chat
      return (
        <>
          <ListSection>
            <SwitchRow
              title={text('CHATS.MUTE')}
              value={service.isChatMuted(chat)}
              isDisabled={service.isChatHidden(chat)}
              onChange={muted => service.setChatIsMuted({ uuid, muted })}
            />
          </ListSection>
          {canTellEntries() && (
            <ListSection header={text('CHATS.OF_ENTRIES')}>
              <SwitchRow
                title={text('CHATS.SHOW_ENTRY_COMMENTS')}
                value={service.areEntryCommentsVisibleInChat(chat)}
                onChange={visible => service.setEntryCommentsVisibleInChat({ uuid, visible })}
              />
              <SwitchRow
                title={text('CHATS.SHOW_ENTRY_ACTIVITIES')}
                value={service.areEntryActivitiesVisibleInChat(chat)}
                onChange={visible => service.setEntryActivitiesVisibleInChat({ uuid, visible })}
              />
              <SwitchRow
                title={text('CHATS.MUTE_ENTRY_COMMENTS')}
                value={service.areEntryCommentsMutedInChat(chat)}
                onChange={muted => service.setEntryCommentsMutedInChat({ uuid, muted })}
              />
              <SwitchRow
                title={text('CHATS.MUTE_ENTRY_ACTIVITIES')}
                value={service.areEntryActivitiesMutedInChat(chat)}
                onChange={muted => service.setEntryActivitiesMutedInChat({ uuid, muted })}
              />
            </ListSection>
          )}
        </>
      )
    }
  },
)

export const ChatNotificationSettingsDialog = defineDialog<SectionProps, null>(
  'ChatNotificationSettingsDialog',
  { size: 'small', isForm: false },
  ({ workspaceId$, listId$, listEntryUuid$ }) =>
    () => (
      <>
        <DialogHeader title={text('NOTIFICATIONS.POPUP.HEADER')} />
        <DialogContent>
          <ChatNotificationSettingsSection
            workspaceId={workspaceId$.getValue()}
            listId={listId$.getValue()}
            listEntryUuid={listEntryUuid$.getValue()}
          />
        </DialogContent>
      </>
    ),
)

declare module '#client/ui' {
  interface Dialogs {
    ChatNotificationSettingsDialog: typeof ChatNotificationSettingsDialog
  }
}
