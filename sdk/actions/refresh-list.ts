import type { Collaborators } from '../interfaces'

/** Brings the entries of the list that an action names up to date, where it is not known what the server made of it. */
export function refreshList({ inMemoryDb, synchronization, emitEvent }: Collaborators, { identifiers }: { identifiers: object }): void {
  const { listId } = identifiers as { listId?: number }
  if (listId === undefined) return
  if (inMemoryDb.isListAvailableOffline({ listId })) synchronization.eventuallySynchronizeListEntries({ listId })
  else emitEvent({ name: 'resourceChanged', resource: 'LIST_ENTRIES', identifiers: { listId }, changes: { reloadNeeded: true } })
}
