/**
 * An address may ask for the chat of what it opens, or for one message in it. That is done once, and leaves the address:
 * else a reload would open the chat again, and the same link could not open it a second time.
 */

import type { Needs } from '#client/core'
import { carryOut } from '#client/core'

export const addressNeeds = [
  'ApplicationEventBus',
  'TavrikUrlService',
  'TavrikRouter',
  'OpenChatService',
  'DockedChatsService',
  'appConfig',
] as const

interface ChatAddress {
  listId?: number
  workspaceId?: number
  /** The page of a chat shows it in full. */
  isChat?: boolean
  /** Where chats can't be docked, that of a document takes its place for as long as the address asks for it. */
  givesWay?: boolean
}

export function followAddresses(needed: Needs<(typeof addressNeeds)[number]>): void {
  const { ApplicationEventBus, TavrikUrlService, TavrikRouter, OpenChatService, DockedChatsService, appConfig } = needed
  if (!appConfig.get('supportsChats')) return
  let place: ChatAddress = {}
  /** The message or true, false without a wish, and nothing before the first address of the place. */
  let asked: string | boolean | undefined
  function enter(opened: ChatAddress): void {
    place = opened
    asked = undefined
  }
  ApplicationEventBus.on('tavrik-list-opened', ({ list }) => enter({ listId: list.id }))
  ApplicationEventBus.on('tavrik-workspace-opened', ({ workspace: { id, resourceType } }) =>
    enter({
      workspaceId: id,
      isChat: ['groupChat', 'privateChat'].includes(resourceType),
      givesWay: resourceType === 'document' && !DockedChatsService.isSupported(),
    }),
  )

  async function follow(activityUUID: string | undefined, openChat: unknown): Promise<void> {
    const before = asked
    const opened = place
    const { isChat, givesWay, ...ids } = place
    asked = activityUUID || Boolean(openChat)
    if (givesWay && before !== undefined && Boolean(before) !== Boolean(asked))
      return void TavrikRouter.stateService.reload()
    if (!asked) return
    const isNew = asked !== before
    if (isNew && activityUUID) OpenChatService.queueActivityToBeHighlighted({ ...ids, activityUUID })
    if (!givesWay) {
      const params = { openChat: null, activity: null }
      // First, since on phones the chat adds a step of its own to the history.
      await Promise.allSettled([TavrikUrlService.goToState({ name: '.', params, options: { location: 'replace' } })])
    }
    if (isNew && place === opened && !isChat && !givesWay) await OpenChatService.openChatOverlay(ids)
  }
  TavrikUrlService.state$.onChange(({ name, params }) => {
    if (/^(list|workspace)(\.|$)/.test(name)) carryOut(follow(params.activity, params.openChat))
  })
}
