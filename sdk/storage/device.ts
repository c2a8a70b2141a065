/** The data as it lies on this device, cell by cell. */
import type { ResourceName } from '#contract/define'
import type { DataStep } from '../interfaces'
import { bucketOf, EntryBuckets } from './entry-buckets'
import type { CellId, Scope, StorageLayout } from './layout'
import type { OfflineDatabase } from './offline-database'
import { allPlaces } from './state'

/**
 * Cells that are kept on the device, and are no part of another: those of a list, a workspace or an organization, or of
 * the person.
 */
export const keptPlaces = (scope?: Scope) =>
  [...allPlaces()].filter(([name, place]) => place.home === name && place.kept && place.scope === scope) as [
    ResourceName,
    StorageLayout,
  ][]

/** Entries by uuid; only the buckets in which these lie are read. */
export type Uuids = Iterable<string> | 'all'

/** Reads all cells of one list, workspace or organization, or of the person. What comes back lays them into a step. */
export async function readCells(
  database: OfflineDatabase,
  scope?: Scope,
  cell: CellId = '',
  uuids: Uuids = 'all',
  places = keptPlaces(scope),
): Promise<(step: DataStep) => void> {
  const identifiers = scope ? { [scope]: cell } : {}
  const cells = await Promise.all(
    places.map(async ([resource, place]) => ({ resource, value: await readCell(database, place, cell, uuids) })),
  )
  return step => {
    for (const { resource, value } of cells)
      if (value !== undefined && value !== null) step.set(resource, identifiers as never, value as never)
  }
}

async function readCell(
  database: OfflineDatabase,
  { kept }: StorageLayout,
  cell: CellId,
  uuids: Uuids,
): Promise<unknown> {
  if (kept?.as === 'value') return database.getValue(kept.key(cell))
  if (kept?.as === 'records') return database.getAll(kept.store, cell === '' ? undefined : cell)
  const numbers = uuids === 'all' ? 'all' : new Set(Array.from(uuids, bucketOf))
  return new EntryBuckets(await database.getBuckets(cell as number, numbers))
}
