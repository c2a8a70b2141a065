/** What a person lets the others know at once, such as that he is typing. The server passes it on and keeps nothing. */
import { requests, type } from '#contract/define'
import type { BroadcastAddress } from '#contract/store'
import type { TavrikFetch } from '../interfaces'

const message = { anyBody: type<object>(), answer: type<void>() } as const
export const broadcastRequests = requests({
  'PUT workspaces/:workspaceAllId/broadcast': message,
  'PUT lists/:listAllId/broadcast': message,
  'PUT lists/:listAllId/entries/:entryAllId/broadcast': message,
})

declare module '#contract/define' {
  interface Requests extends BroadcastRequests {}
}
type BroadcastRequests = typeof broadcastRequests

export function broadcast(tavrikFetch: TavrikFetch, { resource, identifiers }: BroadcastAddress, message: object): Promise<void> {
  if ('uuid' in identifiers)
    return tavrikFetch('PUT lists/:listAllId/entries/:entryAllId/broadcast', message, { listAllId: identifiers.listId, entryAllId: identifiers.uuid })
  if (resource === 'LIST') return tavrikFetch('PUT lists/:listAllId/broadcast', message, { listAllId: identifiers.id })
  return tavrikFetch('PUT workspaces/:workspaceAllId/broadcast', message, { workspaceAllId: identifiers.id })
}
