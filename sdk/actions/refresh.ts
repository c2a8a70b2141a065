/** Where it is not known what the server made of an action: what it may have changed is fetched anew. */
import type { QueuedAction } from '#contract/store'
import type { Collaborators } from '../interfaces'
import { allPlaces } from '../storage/state'

/** The entries of the list that an action names. */
export function refreshList(
  { inMemoryDb, synchronization, emitEvent }: Collaborators,
  { identifiers }: { identifiers: object },
): void {
  const { listId } = identifiers as { listId?: number }
  if (listId === undefined) return
  if (inMemoryDb.isListAvailableOffline({ listId })) synchronization.eventuallySynchronizeListEntries({ listId })
  else
    emitEvent({
      name: 'resourceChanged',
      resource: 'LIST_ENTRIES',
      identifiers: { listId },
      changes: { reloadNeeded: true },
    })
}

/** What pages load anew: the collection in which the action's record lies. Those of the person are all held here. */
function findCollection({ resource, identifiers }: QueuedAction) {
  // The store holds none of these two.
  if (resource === 'REMINDER') return { resource: 'REMINDERS' as const, identifiers: {} }
  if (resource === 'DOCUMENT_VERSION')
    return {
      resource: 'DOCUMENT_VERSIONS_PER_WORKSPACE' as const,
      identifiers: { workspaceId: (identifiers as { workspaceId: number }).workspaceId },
    }
  const place = allPlaces().get(resource)
  return place?.scope && { resource: place.home, identifiers: { [place.scope]: place.cellOf(identifiers as never) } }
}

/**
 * An action can reach further than its own record, into other lists too. So everything that is held here is looked at:
 * the server's time stamps tell in a few requests what has changed.
 */
export function refreshAfter(collaborators: Collaborators, actions: readonly QueuedAction[]): void {
  if (!actions.length) return
  const { inMemoryDb, synchronization, command, emitEvent } = collaborators
  for (const action of actions) {
    const collection = findCollection(action)
    refreshList(collaborators, action)
    if (collection && collection.resource !== 'LIST_ENTRIES')
      emitEvent({ name: 'resourceChanged', ...collection, changes: { reloadNeeded: true } })
  }
  if (!inMemoryDb.getData().get('CURRENT_USER', {})) return
  // Without a connection all of this is done when there is one again.
  void Promise.allSettled([
    command('syncCurrentUser', undefined),
    command('syncAllUserResources', undefined),
    synchronization.triggerBackgroundSynchronization(),
  ])
}
