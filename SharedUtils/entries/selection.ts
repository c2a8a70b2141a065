/** Which entries an action on many means: those that are named, or all that match a filter but those. */
import type { Base } from '#contract/base'
import type { ListEntry } from '#contract/entries'
import type { FilterContext } from '../filters/context'
import { compileFilter } from '../filters/filter-entries'
import { type FilterTree, isFilterEmpty } from '../filters/filter-tree'
import { compareHeld } from '../sorting/held-order'
import type { EntryData } from './data'
import { findEntry } from './rules'

export interface EntrySelection {
  listId: number
  listEntryUuids: readonly string[]
  filter?: FilterTree | null
  /** All but the named ones. */
  invert?: boolean
  /** Which entries the action is for at all: live ones to archive, archived ones to restore. */
  isCandidate?: (entry: ListEntry) => boolean
  userTagAssignments?: FilterContext['userTagAssignments']
  /** Whether every entry of the list is at hand. */
  isListComplete?: boolean
}

const isNamedOnly = ({ filter, invert }: EntrySelection) => !invert && isFilterEmpty(filter)

/** Null where that can't be told without the rest of the list. Entries that are only named are not looked at. */
export function getAffectedListEntryUuids(data: EntryData, selection: EntrySelection): string[] | null {
  const {
    listId,
    listEntryUuids,
    filter,
    invert = false,
    isCandidate = () => true,
    userTagAssignments,
    isListComplete = true,
  } = selection
  if (isNamedOnly(selection)) return [...listEntryUuids]
  if (!isListComplete) return null
  const listElementsByUuid = data.elements(listId) ?? {}
  const matches = compileFilter(filter, {
    listElementsByUuid,
    currentUser: data.user,
    userTagAssignments,
    now: Date.parse(data.now),
  })
  const named = new Set(listEntryUuids)
  const affected: ListEntry[] = []
  for (const entry of data.entries(listId)?.values() ?? []) {
    if (named.has(entry.uuid) !== invert && isCandidate(entry) && matches(entry)) affected.push(entry)
  }
  return affected.sort(compareHeld).map(({ uuid }) => uuid)
}

/** Whether enough is at hand to show the action at once. */
export const areAffectedListEntriesCached = (data: EntryData, selection: EntrySelection): boolean =>
  isNamedOnly(selection)
    ? selection.listEntryUuids.some(uuid => findEntry(data, selection.listId, uuid))
    : (selection.isListComplete ?? true)

/**
 * Tells what somebody knew of who means all entries. What they did since counts as known: it waited in the same queue.
 */
export function makeIsKnown({ until, own: named }: Base, userId: number | undefined) {
  const own = named && new Set(named)
  return (entry: ListEntry): boolean => {
    const { updated_at, updated_by, deprecated_at, deprecated_by, created_at, created_by } = entry
    const changes = [
      [updated_at, updated_by],
      [deprecated_at, deprecated_by],
      [created_at, created_by],
    ] as const
    const isOwn = !own || own.has(entry.uuid)
    return changes.every(([at, by]) => !until || !at || at <= until || (isOwn && (by ?? undefined) === userId))
  }
}
