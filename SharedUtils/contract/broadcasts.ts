/** What a person lets the others know at once, such as that they are typing. */
import { requests, type } from '#contract/define'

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
