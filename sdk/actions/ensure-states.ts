import type { InMemoryDb } from '../interfaces'

interface NamedPlaces {
  listId?: number
  targetListId?: number
  workspaceId?: number
}
const idsIn = (named: readonly unknown[], field: keyof NamedPlaces) =>
  new Set(
    named.flatMap(each => (each as NamedPlaces | null | undefined)?.[field] ?? []).filter(id => Number.isInteger(id)),
  )

/**
 * Reads the lists and workspaces that are named in these from the device. Nothing may be written to them before, and
 * what can't be read is no reason to refuse a change: it is sent, though not shown at once.
 */
export async function ensureStatesAreLoaded(inMemoryDb: InMemoryDb, named: readonly unknown[]): Promise<void> {
  const listIds = [...idsIn(named, 'listId'), ...idsIn(named, 'targetListId')]
  const workspaceIds = [...idsIn(named, 'workspaceId')]
  if (listIds.length + workspaceIds.length === 0) return
  await inMemoryDb
    .ensureStatesAreLoaded({ listIds, workspaceIds })
    .catch(error => console.error('What is kept on this device could not be read', error))
}
