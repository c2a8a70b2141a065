/** An address may ask for the chat of what it opens, or for one message in it. */
import type { Needs } from '#client/core'

type Needed = Needs<'ApplicationEventBus' | 'OpenChatService' | 'DockedChatsService' | 'appConfig'>

export function followAddresses({ ApplicationEventBus, OpenChatService, DockedChatsService, appConfig }: Needed): void {
  if (!appConfig.get('supportsChats')) return
  interface Wish {
    openChat: boolean
    activity: string | undefined
  }
  function open(
    place: { listId: number } | { workspaceId: number },
    { openChat, activity }: Wish,
    hasPage = false,
  ): void {
    if (!openChat) return
    if (activity) OpenChatService.queueActivityToBeHighlighted({ ...place, activityUUID: activity })
    // The page of a chat shows it in full.
    if (hasPage) return
    if (DockedChatsService.isSupported()) void DockedChatsService.openChatForResource({ ...place }).catch(() => {})
    else void OpenChatService.openChatOverlay(place)
  }
  const { on } = ApplicationEventBus
  on('tavrik-list-opened', ({ list, ...wish }) => list.id && open({ listId: list.id }, wish))
  on('tavrik-workspace-opened', ({ workspace, ...wish }) => {
    const isChat = ['groupChat', 'privateChat'].includes(workspace.resourceType)
    // Where chats can't be docked, that of a document takes its place.
    const isInPlace = workspace.resourceType === 'document' && !DockedChatsService.isSupported()
    if (workspace.id) open({ workspaceId: workspace.id }, wish, isChat || isInPlace)
  })
}
