import type { ListEntry } from '#contract/entries'
import { TavrikError } from '../errors/errors'
import type { EntryData } from './data'
import { referenceKeysOf } from './references'
import { findEntries, type ListRules } from './rules'

/** Refuses an entry that would have to wait for itself, however many others lie between. */
export function refuseCyclicDependencies(data: EntryData, { listId, dependencies }: ListRules, entry: ListEntry): void {
  if (!dependencies) return
  const { references } = referenceKeysOf(dependencies)
  const awaited = new Set(entry[references])
  // The walk goes on to what is added on the way.
  for (const uuid of awaited) {
    if (uuid === entry.uuid) throw new TavrikError('DEPENDENCIES_CYCLE')
    for (const other of findEntries(data, listId, [uuid])) for (const next of other[references] ?? []) awaited.add(next)
  }
}
