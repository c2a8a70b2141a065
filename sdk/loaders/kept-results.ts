/**
 * Filtered and sorted entries that are in use, kept up with every change instead of being worked out anew: the next page of
 * a list of 100,000 is a slice. One that nobody has asked for during a minute goes.
 */

import type { ResourceName } from '#contract/define'
import type { FilterTree, ListEntry, OrderCriterion } from '#contract/entries'
import { toISODateString } from '#shared/dates/days'
import { compileFilter } from '#shared/filters/filter-entries'
import { compileOrder } from '#shared/sorting/entry-order'
import { type EntryChange, type KeptEntries, keepEntries } from '#shared/sorting/kept-entries'
import type { ChangeListener, Collaborators } from '../interfaces'

export interface Question {
  listId: number
  filter: FilterTree | null
  orderBy: readonly OrderCriterion[] | OrderCriterion | null
  archived: 'none' | 'all' | 'only'
}

interface Result {
  listId: number
  /** "Today" means another day after midnight. */
  day: string
  usedAt: number
  entries: KeptEntries
  /** What has changed since it was last read, the first state and the last of each entry. */
  changes: Map<string, EntryChange>
}

const lifetime = 60_000
/** A change of these changes what filters and orders mean. */
const meaning: readonly ResourceName[] = ['LIST_ELEMENT', 'LIST_ELEMENTS', 'CURRENT_USER', 'LIST_ENTRIES']

export function makeKeptResults({ optimisticState, ended }: Pick<Collaborators, 'optimisticState' | 'ended'>): { find(question: Question): KeptEntries } {
  const results = new Map<string, Result>()
  let isFollowing = false

  const follow: ChangeListener = changes => {
    for (const { resource, identifiers, before, after } of changes) {
      const { listId } = identifiers as { listId?: number }
      for (const [key, result] of results) {
        if (listId !== undefined && listId !== result.listId) continue
        if (resource === 'LIST_ENTRY') {
          const { uuid } = identifiers as { uuid: string }
          const first = result.changes.get(uuid) ?? { before: before as ListEntry | undefined }
          result.changes.set(uuid, { ...(first.before && { before: first.before }), ...(after && { after: after as ListEntry }) })
        } else if (meaning.includes(resource)) results.delete(key)
      }
    }
  }

  function start() {
    isFollowing = true
    optimisticState.onChange(follow)
    const timer = setInterval(() => {
      for (const [key, { usedAt }] of results) if (Date.now() - usedAt > lifetime) results.delete(key)
    }, lifetime)
    ended.addEventListener('abort', () => clearInterval(timer))
  }

  function workOut({ listId, filter, orderBy, archived }: Question): KeptEntries {
    const data = optimisticState.getData()
    const listElementsByUuid = data.get('LIST_ELEMENTS', { listId }) ?? {}
    const currentUser = data.get('CURRENT_USER', {}) ?? null
    // Without criteria in the order in which the server numbered them, as it answers too.
    const order = compileOrder(orderBy ?? [], { listElements: Object.values(listElementsByUuid), currentUser })
    const matches = compileFilter(filter, { listElementsByUuid, currentUser, now: Date.now() })
    const isAsked = (entry: ListEntry) => archived === 'all' || Boolean(entry.deprecated_at) === (archived === 'only')
    return keepEntries(data.get('LIST_ENTRIES', { listId })?.values() ?? [], order, entry => isAsked(entry) && matches(entry))
  }

  return {
    find(question) {
      if (!isFollowing) start()
      const timezone = optimisticState.getData().get('CURRENT_USER', {})?.timezone
      const day = toISODateString({ date: Date.now(), timezone: timezone ?? null })
      const key = JSON.stringify(question)
      const present = results.get(key)
      if (present?.day === day) {
        present.usedAt = Date.now()
        try {
          present.entries.change([...present.changes.values()])
          present.changes.clear()
          return present.entries
        } catch (error) {
          console.error('A kept result is worked out anew', error)
        }
      }
      const entries = workOut(question)
      results.set(key, { listId: question.listId, day, usedAt: Date.now(), entries, changes: new Map() })
      return entries
    },
  }
}
