import { component, type Observable } from '#client/core'
import { Avatar, faceOf, Icon, ResourceIcon } from '#client/ui'
import type { Chat } from './chat'
import { isPrivateChat } from './chat'

interface ChatResourceIconProps {
  chat$: Observable<Chat | undefined>
  /** In lists of chats; without it, for the heads of windows. */
  isLarge?: boolean
}

/** Stands for a chat beside its name: the other person's face, else the sign of its workspace, list or entry. */
export const ChatResourceIcon = component<ChatResourceIconProps>(
  'tavrikChatResourceIcon',
  ({ chat$, isLarge$ }, scope) => {
    const { getPrivateChatUser } = scope.service('ChatService')
    return () => {
      const chat = chat$.getValue()
      if (!chat) return null
      const { list, workspace, listEntryUuid } = chat
      const user = workspace && isPrivateChat(chat) ? getPrivateChatUser(workspace) : undefined
      const isLarge = isLarge$.getValue()
      if (user) return <Avatar {...faceOf(user)} size={isLarge ? 'l' : 'm'} isDecoration />
      if (listEntryUuid)
        return (
          <span class={isLarge ? 'ui-tile ui-tile--l' : 'ui-tile'} data-color="orange" aria-hidden="true">
            <Icon name="circle-check" />
          </span>
        )
      return (
        <ResourceIcon
          resource={list ?? workspace}
          resourceType={list ? 'list' : 'workspace'}
          size={isLarge ? 'l' : undefined}
        />
      )
    }
  },
)
