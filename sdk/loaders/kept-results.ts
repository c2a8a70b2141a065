/**
 * Filtered and sorted entries that are in use, kept up with every change instead of being worked out anew: the next
 * page of a list of 100,000 is a slice. One that nobody has asked for during a minute goes.
 */
import type { ResourceName } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { Choice } from '#shared/queries/readable-list'
import { type EntryChange, type KeptEntries, keepEntries } from '#shared/sorting/kept-entries'
import type { ChangeListener, Collaborators } from '../interfaces'

interface Result {
  usedAt: number
  entries: KeptEntries
  /** What has changed since it was last read, the first state and the last of each entry. */
  changes: Map<string, EntryChange>
}

const lifetime = 60_000
/** After a change of these nothing that was kept of their list holds. */
const meaning: readonly ResourceName[] = ['LIST_ELEMENT', 'LIST_ELEMENTS', 'LIST_ENTRIES']

export function makeKeptResults({ optimisticState, ended }: Pick<Collaborators, 'optimisticState' | 'ended'>) {
  const resultsOfLists = new Map<number, Map<string, Result>>()

  const follow: ChangeListener = changes => {
    for (const { resource, identifiers, before, after } of changes) {
      const { listId, uuid } = identifiers as { listId: number; uuid: string }
      if (meaning.includes(resource)) resultsOfLists.delete(listId)
      else if (resource === 'LIST_ENTRY')
        for (const { changes } of resultsOfLists.get(listId)?.values() ?? []) {
          const first = changes.get(uuid) ?? { before: before as ListEntry | undefined }
          changes.set(uuid, { before: first.before, after: after as ListEntry | undefined })
        }
    }
  }
  optimisticState.onChange(follow)

  const timer = setInterval(() => {
    for (const results of resultsOfLists.values())
      for (const [key, { usedAt }] of results) if (Date.now() - usedAt > lifetime) results.delete(key)
  }, lifetime)
  ended.addEventListener('abort', () => clearInterval(timer))

  return function keep(listId: number, key: string, choose: () => Choice): KeptEntries {
    const results = resultsOfLists.get(listId) ?? new Map<string, Result>()
    resultsOfLists.set(listId, results)
    const present = results.get(key)
    if (present) {
      present.usedAt = Date.now()
      try {
        present.entries.change([...present.changes.values()])
        present.changes.clear()
        return present.entries
      } catch (error) {
        console.error('A kept result is worked out anew', error)
      }
    }
    const { order, isWanted } = choose()
    const entries = keepEntries(
      optimisticState.getData().get('LIST_ENTRIES', { listId })?.values() ?? [],
      order,
      isWanted,
    )
    results.set(key, { usedAt: Date.now(), entries, changes: new Map() })
    return entries
  }
}
