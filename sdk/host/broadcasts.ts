/**
 * What a person lets the others know at once, such as that they are typing. The server passes it on and keeps nothing.
 */
import type { BroadcastAddress } from '#contract/store'
import { createUUID } from '#shared/utils/random'
import type { TavrikFetch } from '../interfaces'

export function broadcast(
  tavrikFetch: TavrikFetch,
  { resource, identifiers }: BroadcastAddress,
  message: object,
): Promise<void> {
  // The sender knows it already.
  const ask = tavrikFetch.forAction({ uuid: createUUID() }, { isQuiet: true })
  if ('uuid' in identifiers)
    return ask('PUT lists/:listAllId/entries/:entryAllId/broadcast', message, {
      listAllId: identifiers.listId,
      entryAllId: identifiers.uuid,
    })
  if (resource === 'LIST') return ask('PUT lists/:listAllId/broadcast', message, { listAllId: identifiers.id })
  return ask('PUT workspaces/:workspaceAllId/broadcast', message, { workspaceAllId: identifiers.id })
}
