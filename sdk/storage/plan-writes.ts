/** Says what on the device follows from changes in memory. */
import type { Data, RecordChange } from '../interfaces'
import { bucketOf, type EntryBuckets } from './entry-buckets'
import type { CellId, CellStorage, Identifiers } from './layout'
import type { DatabaseKey, DatabaseWrite } from './offline-database'
import { placeOf, type State } from './state'

type Records = Exclude<CellStorage, { as: 'value' | 'buckets' }>

export function planWrites(
  changes: readonly Pick<RecordChange, 'resource' | 'identifiers'>[],
  state: State & Data,
): DatabaseWrite[] {
  const writes = new Map<string, DatabaseWrite>()
  function plan(write: DatabaseWrite, key: DatabaseKey): void {
    const name = `${write.store}-${String(key)}`
    // The last place counts: a record that was planned before its whole collection would be taken away with the old
    // one.
    writes.delete(name)
    writes.set(name, write)
  }

  for (const { resource, identifiers } of changes) {
    const place = placeOf(resource)
    const { kept } = placeOf(place.home)
    const cell = place.cellOf(identifiers as Identifiers)
    const value = state.read(place.home, cell)
    const isWhole = place.home === resource
    if (!kept) continue
    if (kept.as === 'value') plan({ store: 'keyValue', key: kept.key(cell), value }, kept.key(cell))
    else if (kept.as === 'buckets') {
      const buckets = (value as EntryBuckets | undefined)?.buckets ?? []
      const numbers = isWhole ? buckets.keys() : [bucketOf((identifiers as { uuid: string }).uuid)]
      if (isWhole) plan({ store: 'listEntries', without: cell }, [cell])
      for (const number of numbers) {
        const bucket = buckets[number]
        if (bucket || !isWhole)
          plan({ store: 'listEntries', key: [cell, number], value: bucket?.size ? bucket : undefined }, [cell, number])
      }
    } else if (isWhole) {
      plan({ store: kept.store, without: cell === '' ? 'everything' : cell }, [cell])
      for (const record of Object.values((value ?? {}) as Record<string, Identifiers>))
        plan({ store: kept.store, key: keyIn(kept, record, cell), value: record }, keyIn(kept, record, cell))
    } else {
      const key = keyIn(kept, identifiers as Identifiers, cell)
      plan({ store: kept.store, key, value: place.get(state, identifiers as Identifiers) }, key)
    }
  }
  return [...writes.values()]
}

function keyIn({ keyFields }: Records, record: Identifiers, cell: CellId): DatabaseKey {
  const parts = keyFields.map((field, index) => (record[field] ?? (index === 0 ? cell : undefined)) as string | number)
  return parts.length > 1 ? parts : (parts[0] as DatabaseKey)
}
