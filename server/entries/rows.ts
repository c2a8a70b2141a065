/**
 * How entries lie in their table: what the server itself asks for in columns, all the rest as JSON. What an entry shows of
 * people and categories is not stored: it is made when the entry is read, so that nobody sees an old name.
 */
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/element-categories'
import type { EntryData } from '#shared/entries/data'
import { getPerson } from '#shared/entries/values'
import type { Database } from '../runtime'

interface Row {
  id: number
  uuid: string
  shortId: string
  listId: number
  sortOrder: number
  fields: string
  updated_at: string
  deprecated_at: string | null
}
const columns = new Set(['id', 'uuid', 'shortId', 'listId', 'sortOrder', 'updated_at', 'deprecated_at'])
const isStored = (key: string) => !columns.has(key) && !key.endsWith('_categories_sort') && !key.endsWith('_persons_sort') && !key.endsWith('_by_displayname')

function writeFields(entry: ListEntry): string {
  const fields: Record<string, unknown> = {}
  for (const key in entry) if (isStored(key)) fields[key] = entry[key as keyof ListEntry]
  return JSON.stringify(fields)
}

export function insertEntry(database: Database, entry: ListEntry): void {
  const { id, uuid, shortId, listId, sortOrder, updated_at, deprecated_at = null } = entry as Row & ListEntry
  database
    .prepare('INSERT INTO entries (id, uuid, shortId, listId, sortOrder, fields, updated_at, deprecated_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?)')
    .run(id, uuid, shortId, listId, sortOrder, writeFields(entry), updated_at, deprecated_at)
}
export function updateEntry(database: Database, entry: ListEntry): void {
  const { id, sortOrder, updated_at, deprecated_at = null } = entry as Row & ListEntry
  database
    .prepare('UPDATE entries SET sortOrder = ?, fields = ?, updated_at = ?, deprecated_at = ? WHERE id = ?')
    .run(sortOrder, writeFields(entry), updated_at, deprecated_at, id)
}
export function deleteEntry(database: Database, { id, listId, uuid }: ListEntry, now: string): void {
  database.prepare('DELETE FROM entries WHERE id = ?').run(id as number)
  noteGone(database, { listId, uuid }, now)
}
/** Whoever has a copy learns from this that the entry is not there any more. */
export const noteGone = (database: Database, { listId, uuid }: Pick<ListEntry, 'listId' | 'uuid'>, now: string, restrictionsId: string | null = null) =>
  database.prepare('INSERT INTO deletedEntries (listId, uuid, deleted_at, restrictionsId) VALUES (?, ?, ?, ?)').run(listId, uuid, now, restrictionsId)

/** When anything about the entries of a list last changed. */
export const findChangeTime = (database: Database, listId: number): string | null =>
  (
    database
      .prepare(
        `SELECT MAX(time) AS time FROM (SELECT MAX(updated_at) AS time FROM entries WHERE listId = ?1
        UNION ALL SELECT MAX(deleted_at) FROM deletedEntries WHERE listId = ?1)`,
      )
      .get(listId) as { time: string | null }
  ).time

export type Complete = (entry: ListEntry) => ListEntry

export function* readEntries(database: Database, listId: number, complete: Complete): Generator<ListEntry> {
  for (const row of database.prepare('SELECT * FROM entries WHERE listId = ? ORDER BY id').all(listId)) yield complete(toEntry(row as unknown as Row))
}
export function readEntry(database: Database, listId: number, uuid: string, complete: Complete): ListEntry | undefined {
  const row = database.prepare('SELECT * FROM entries WHERE listId = ? AND uuid = ?').get(listId, uuid) as Row | undefined
  return row && complete(toEntry(row))
}
function toEntry({ id, uuid, shortId, listId, sortOrder, fields, updated_at, deprecated_at }: Row): ListEntry {
  return Object.assign(JSON.parse(fields), { id, uuid, shortId, listId, sortOrder, updated_at, deprecated_at })
}

/** Adds to an entry what it shows of people and categories, as these are now. */
export function completeWith(elements: readonly ListElement[], person: EntryData['person']): Complete {
  const ofType = (name: 'Categories' | 'Persons') => elements.filter(({ elementcategory }) => elementcategory === elementcategoriesByName[name].id)
  const categories = ofType('Categories').map(({ uuid, elementData }) => ({
    ids: `${uuid}_categories` as const,
    records: `${uuid}_categories_sort` as const,
    byId: new Map(elementData?.predefinedCategories?.map(category => [category.id, category])),
  }))
  const persons = ofType('Persons').map(({ uuid }) => ({ ids: `${uuid}_persons` as const, records: `${uuid}_persons_sort` as const }))
  const nameOf = (id: number | null | undefined) => (id == null ? null : (person(id)?.displayname ?? null))

  return entry => {
    const completed = { ...entry }
    for (const { ids, records, byId } of categories) if (entry[ids] !== undefined) completed[records] = (entry[ids] ?? []).flatMap(id => byId.get(id) ?? [])
    for (const { ids, records } of persons)
      if (entry[ids] !== undefined) completed[records] = (entry[ids] ?? []).map(id => getPerson({ person } as EntryData, id))
    completed.created_by_displayname = nameOf(entry.created_by)
    completed.updated_by_displayname = nameOf(entry.updated_by)
    if (entry.deprecated_by !== undefined) completed.deprecated_by_displayname = nameOf(entry.deprecated_by)
    return completed
  }
}
