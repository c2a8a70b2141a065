/**
 * Entries show the titles of those that they refer to in other lists. When such a title changes, they are written anew
 * with it, so that every copy of them learns of it. Fields with a mirror are kept up by the rules already.
 *
 * Anybody can refer to an entry of a published list, as often as they like. So only some follow in the commit of the
 * change itself, those first whose lists hold few of them. `outdated-references.service.ts` writes the others
 * afterwards.
 */
import { groupBy, sortBy } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import {
  getMinimalEntryForReferencesSort,
  hasSameCopy,
  referenceKeysOf,
  withoutReferences,
  withReferences,
} from '#shared/entries/references'
import { typeNameOf, writeEntry } from '#shared/entries/rules'
import { hasValues } from '#shared/entries/subentry-paths'
import { idsOf } from '../accesses/records'
import type { ResourceChange } from '../action'
import type { Consequence } from '../consequences'
import type { WriteContext } from '../rights/rights'
import type { Database } from '../runtime'
import { changeEntries, type EntryWriteStep } from './step'
import { findAwaiting, followAwaited } from './waiting'

type ReferredEntry = Pick<ListEntry, 'listId' | 'uuid'>
/** An entry that refers to another one. */
interface Referring extends ReferredEntry {
  id: number
}

/** About a twentieth of a second. */
const maxAtOnce = 200
/** Looked at, to find the lists with few of them. */
const maxFound = 2000

/** In the order of their ids, behind the given one. */
const findReferring = (database: Database, uuid: string, limit: number, afterId = 0): Referring[] =>
  database
    .prepare(
      `SELECT entryId AS id, listId, entries.uuid FROM entryReferences JOIN entries ON entries.id = entryId
      WHERE entryReferences.uuid = ? AND entryId > ? ORDER BY entryId LIMIT ?`,
    )
    .all(uuid, afterId, limit) as unknown as Referring[]

/** Those to which anybody refers: few, where thousands change at once. */
export function findReferred(database: Database, entries: readonly ReferredEntry[]): ReferredEntry[] {
  const rows = database
    .prepare(
      'SELECT value AS uuid FROM json_each(?) WHERE EXISTS (SELECT 1 FROM entryReferences WHERE entryReferences.uuid = value)',
    )
    .all(JSON.stringify(entries.map(({ uuid }) => uuid)))
  const referred = new Set(rows.map(({ uuid }) => uuid))
  return entries.filter(({ uuid }) => referred.has(uuid))
}

/** The lists that refer to one of these. */
export const findReferringLists = (database: Database, uuids: readonly string[]): number[] =>
  idsOf(
    database,
    `SELECT DISTINCT listId AS id FROM entryReferences JOIN entries ON entries.id = entryId
    WHERE entryReferences.uuid IN (SELECT value FROM json_each(?)) LIMIT ?`,
    JSON.stringify(uuids),
    maxAtOnce,
  )

/** By their fields. Lists open and close rarely enough to go through all of these. */
export const findListsReferringTo = (database: Database, listIds: readonly number[]): number[] =>
  listIds.length
    ? idsOf(
        database,
        `SELECT DISTINCT listId AS id FROM elements WHERE elementcategory = ${elementcategoriesByName.References.id} AND deprecated_at IS NULL
        AND elementData ->> '$.childList.id' IN (SELECT value FROM json_each(?)) LIMIT ?`,
        JSON.stringify(listIds),
        maxAtOnce,
      )
    : []

const copyOf = (entry: ListEntry | undefined) => entry && getMinimalEntryForReferencesSort(entry)

/** Those that refer to an entry, or wait for it in its own list, are written anew afterwards. */
export const leaveOutdated = (database: Database, { listId, uuid }: ReferredEntry, user: { id: number } | undefined) =>
  database
    .prepare('INSERT OR REPLACE INTO outdatedReferences (listId, uuid, userId, followedTo) VALUES (?, ?, ?, 0)')
    .run(listId, uuid, user?.id ?? null)

/** What follows now, and the entries that have others beside these. */
function divide(database: Database, changed: readonly ReferredEntry[]) {
  let left = maxFound
  const outdated = new Set<ReferredEntry>()
  const found = findReferred(database, changed).flatMap(entry => {
    const referring = findReferring(database, entry.uuid, left + 1)
    if (referring.length > left) outdated.add(entry)
    left -= Math.min(referring.length, left)
    return referring.map(each => ({ entry, referring: each }))
  })
  const ofLists = sortBy(Object.values(groupBy(found, ({ referring }) => referring.listId)), [each => each.length])
  const all = ofLists.flat()
  for (const { entry } of all.slice(maxAtOnce)) outdated.add(entry)
  return { now: all.slice(0, maxAtOnce), outdated: [...outdated] }
}

export function followReferences({ database, user, now, changes }: Consequence): ResourceChange[] {
  const changed = changes.flatMap(({ resource, before, after }) =>
    resource === 'LIST_ENTRY' && before && !(after && hasSameCopy(before, after, null)) ? before : [],
  )
  if (!changed.length) return []
  const following = divide(database, changed)
  for (const entry of following.outdated) leaveOutdated(database, entry, user)
  if (!following.now.length) return []
  return changeEntries({ database, caller: { user }, now }, step => {
    for (const { entry, referring } of following.now) follow(step, referring, entry)
  }).changes
}

/** Those behind the given one, as many as hold nobody up. Answers with the last one, if there are more. */
export function followFurther(writing: WriteContext, changed: ReferredEntry, afterId: number) {
  const { result: followedTo, changes } = changeEntries(writing, step => {
    const waiting = findAwaiting(step.entries(changed.listId), new Set([changed.uuid]), afterId)
    const referring = findReferring(writing.database, changed.uuid, maxAtOnce, afterId)
    const next = sortBy([...waiting.slice(0, maxAtOnce), ...referring], ['id']).slice(0, maxAtOnce)
    for (const each of next) {
      if (each.listId === changed.listId) followAwaited(step, each, new Set([changed.uuid]))
      follow(step, each, changed)
    }
    return next.length === maxAtOnce ? next.at(-1)?.id : undefined
  })
  return { changes, followedTo }
}

function follow(step: EntryWriteStep, referring: ReferredEntry, { listId, uuid }: ReferredEntry): void {
  const entry = step.entries(referring.listId).get(referring.uuid)
  if (!entry) return
  const copy = copyOf(step.entries(listId).get(uuid))
  // Elsewhere somebody may have given their entry the same uuid.
  const fields = step
    .entries(entry.listId)
    .elements.filter(element => typeNameOf(element) === 'References' && element.elementData?.childList?.id === listId)
  const keys = fields.map(referenceKeysOf).filter(({ references }) => entry[references]?.includes(uuid))
  const values = Object.assign(
    {},
    ...keys.map(key => (copy ? withReferences(entry, key, [copy]) : withoutReferences(entry, key, [uuid]))),
  )
  if (!hasValues(entry, values)) writeEntry(step, entry, values)
}
