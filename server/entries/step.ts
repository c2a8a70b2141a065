/** One change of entries, as the shared rules make it: in memory at once, in the database when the rules are done. */
import type { ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { EntryStep } from '#shared/entries/data'
import { TavrikError } from '#shared/errors'
import { makeShortId } from '../accounts/people'
import type { Change } from '../action'
import { findReadable } from '../files/rights'
import { findRecord } from '../lists/records'
import type { Writing } from '../lists/rights'
import { type HeldList, heldLists, makePersonReader } from './held-lists'

export interface Step extends EntryStep {
  entries(listId: number): HeldList
  /** What it did so far, one change an entry. */
  changes(): (Change & { resource: 'LIST_ENTRY' })[]
}

/** All that `change` does, or nothing when it throws. */
export function changeEntries<T>(writing: Writing, change: (step: Step) => T): { result: T; changes: Change[] } {
  const { database, caller, now } = writing
  const held = heldLists(database)
  const opened = new Map<number, HeldList>()
  const lists = new Map<number, List | undefined>()
  const touched = new Map<string, { before: ListEntry | undefined; after: ListEntry | undefined }>()

  const open = (listId: number) => {
    const list = opened.get(listId) ?? held.open(listId)
    opened.set(listId, list)
    return list
  }
  const write = (listId: number, uuid: string, after: ListEntry | undefined) => {
    const list = open(listId)
    const key = `${listId} ${uuid}`
    touched.set(key, { before: touched.has(key) ? touched.get(key)?.before : list.get(uuid), after })
    list.change(uuid, after, now)
  }
  const changes = () => [...touched.values()].filter(({ before, after }) => before || after).map(each => ({ resource: 'LIST_ENTRY' as const, ...each }))

  const step: Step = {
    now,
    user: caller.user ?? null,
    list(listId) {
      if (!lists.has(listId)) lists.set(listId, findRecord(database, 'lists', listId))
      return lists.get(listId)
    },
    elements: listId => open(listId).elementsByUuid,
    entries: open,
    person: makePersonReader(database, caller.user),
    file(fileId) {
      try {
        return findReadable(writing, fileId)
      } catch (error) {
        if (error instanceof TavrikError) return undefined
        throw error
      }
    },
    put(entry) {
      const { id = held.nextEntryId(), shortId = makeShortId() } = open(entry.listId).get(entry.uuid) ?? {}
      const after = held.rows.shape({ ...entry, id, shortId, sortOrder: Number(entry.sortOrder), updated_at: now })
      write(entry.listId, entry.uuid, after)
      return after
    },
    remove: (listId, uuid) => write(listId, uuid, undefined),
    changes,
  }

  try {
    const result = change(step)
    for (const { before, after } of changes()) {
      if (!after) held.rows.delete(before as ListEntry, now)
      else if (before) held.rows.update(after)
      else held.rows.insert(after)
    }
    return { result, changes: changes() }
  } catch (error) {
    for (const list of opened.values()) list.takeBack()
    throw error
  }
}
