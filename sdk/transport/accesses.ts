import type { Accesses } from '#contract/accesses'
import type { Ask } from '../interfaces'
import type { Holder } from '../storage/people'

export function askForAccesses(ask: Ask, holder: Holder): Promise<Accesses> {
  if ('listId' in holder) return ask('GET lists/:listAllId/accesses', { listAllId: holder.listId })
  if ('workspaceId' in holder)
    return ask('GET workspaces/:workspaceAllId/accesses', { workspaceAllId: holder.workspaceId })
  return ask('GET organizations/:organizationId/accesses', holder)
}
