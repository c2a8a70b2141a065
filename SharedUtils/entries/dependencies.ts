import type { ListEntry } from '#contract/entries'
import { TavrikError } from '../errors/errors'
import { spend } from '../utils/effort'
import type { EntryData } from './data'
import { referenceKeysOf } from './references'
import { findEntries, type ListRules } from './rules'

/**
 * Refuses an entry that would have to wait for itself, however many others lie between. `checked`: all that new entries
 * of the same change wait for. Whoever is not among them is awaited by none of them.
 */
export function refuseCyclicDependencies(
  data: EntryData,
  { listId, dependencies }: ListRules,
  entry: ListEntry,
  checked: Set<string> = new Set(),
): void {
  if (!dependencies) return
  const { references } = referenceKeysOf(dependencies)
  const isAwaited = checked.has(entry.uuid)
  const awaited = new Set(entry[references])
  // The walk goes on to what is added on the way.
  for (const uuid of awaited) {
    if (uuid === entry.uuid) throw new TavrikError('DEPENDENCIES_CYCLE')
    if (checked.has(uuid) && !isAwaited) continue
    spend(1)
    for (const other of findEntries(data, listId, [uuid])) for (const next of other[references] ?? []) awaited.add(next)
  }
  for (const uuid of awaited) checked.add(uuid)
}

/** Each behind those that it waits for. Where some wait for each other, one of them comes too early. */
export function orderAwaitedFirst<Key>(keys: Iterable<Key>, awaitedBy: (key: Key) => readonly Key[]): Key[] {
  const entered = new Set<Key>()
  const ordered = new Set<Key>()
  for (const first of keys) {
    const open = [first]
    for (let key = first; open.length; key = open.at(-1) as Key) {
      if (entered.has(key)) {
        ordered.add(key)
        open.pop()
        continue
      }
      entered.add(key)
      for (const awaited of awaitedBy(key)) if (!entered.has(awaited)) open.push(awaited)
    }
  }
  return [...ordered]
}
