/** How entries lie in their table: what the server itself asks for in columns, all the rest as a list of values. */
import { difference } from 'es-toolkit'
import type { AllId } from '#contract/define'
import type { ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { ListElement } from '#contract/lists'
import type { Watermark } from '#contract/synchronization'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import type { EntryData } from '#shared/entries/data'
import { nameUploader } from '#shared/entries/files'
import { getPerson } from '#shared/entries/values'
import { TavrikError } from '#shared/errors/errors'
import type { Database } from '../runtime'
import { Forms } from './forms'

interface Row {
  id: number
  uuid: string
  shortId: string
  listId: number
  sortOrder: number
  formId: number
  fields: string
  updated_at: string
  deprecated_at: string | null
}
type Values = Record<string, unknown>

/** In one write: a long text that is given to many entries takes its place in each of them. */
const maxWritten = 250_000_000

/** In characters. Reading them holds nobody up. */
const maxReadAtOnce = 2_000_000

/** What a list may hold before anybody has looked how much it is. */
const firstRoom = 10_000_000
/** In bytes. So much longer an entry may become in a list that is full: people go on ticking and sorting what is there. */
const alwaysAdded = 1000

/** Adds to an entry that was just read what it shows of people and categories. */
export type CompleteEntry = (entry: ListEntry) => void

export class Rows {
  readonly #database: Database
  readonly #forms: Forms

  constructor(database: Database) {
    this.#database = database
    this.#forms = new Forms(database)
  }

  /** A write was taken back. */
  forget(): void {
    this.#forms.forget()
  }

  /** The same entry as a small object, just as it will be read. */
  shape(entry: ListEntry): ListEntry {
    const shaped: Values = { ...this.#forms.of(entry).empty }
    for (const name in shaped) shaped[name] = entry[name as keyof ListEntry]
    return shaped as unknown as ListEntry
  }

  /** In bytes. A list lies in memory as a whole while somebody works in it: one of any size would end the server. */
  mostInList = 200_000_000
  /** How much may be added to each list for certain. Below zero it is full, and has only grown by short changes since. */
  readonly #rooms = new Map<number, number>()
  #takeRoom({ listId, id }: ListEntry, fields: string, isNew: boolean): void {
    const length = Buffer.byteLength(fields)
    const room = this.#rooms.get(listId) ?? Math.min(firstRoom, this.mostInList)
    if (length <= room) return void this.#rooms.set(listId, room - length)
    const added = isNew ? length : length - this.#lengthOf(id as number)
    if (added <= 0) return
    const least = isNew || added > alwaysAdded ? 0 : -this.mostInList / 2
    // The whole list is counted only where it may be full: a change can be about each of its entries.
    if (room - added < least) this.#rooms.set(listId, this.mostInList - this.#countHeld(listId) - added)
    else this.#rooms.set(listId, room - added)
    if ((this.#rooms.get(listId) as number) < least)
      throw new TavrikError('API_LIMIT_EXCEEDED', 'This list holds too much')
  }
  #lengthOf(entryId: number): number {
    const row = this.#database.prepare('SELECT octet_length(fields) AS length FROM entries WHERE id = ?').get(entryId)
    return (row as { length: number } | undefined)?.length ?? 0
  }
  #countHeld(listId: number): number {
    const row = this.#database
      .prepare('SELECT total(octet_length(fields)) AS held FROM entries WHERE listId = ?')
      .get(listId)
    return (row as { held: number }).held
  }

  /** What the open write has written, in characters. */
  #written = { at: '', length: 0 }
  #write(entry: ListEntry, isNew = false): [formId: number, fields: string] {
    const { id, stored } = this.#forms.of(entry)
    const fields = JSON.stringify(stored.map(name => entry[name as keyof ListEntry]))
    if (this.#written.at !== entry.updated_at) this.#written = { at: entry.updated_at as string, length: 0 }
    this.#written.length += fields.length
    if (this.#written.length > maxWritten)
      throw new TavrikError('API_LIMIT_EXCEEDED', 'This would write too much to be done at once')
    this.#takeRoom(entry, fields, isNew)
    return [id, fields]
  }
  insert(entry: ListEntry): void {
    const { id, uuid, shortId, listId, sortOrder, updated_at, deprecated_at = null } = entry
    this.#database
      .prepare(
        'INSERT INTO entries (id, uuid, shortId, listId, sortOrder, formId, fields, updated_at, deprecated_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)',
      )
      .run(id, uuid, shortId, listId, sortOrder, ...this.#write(entry, true), updated_at, deprecated_at)
  }
  update(entry: ListEntry): void {
    const { id, sortOrder, updated_at, deprecated_at = null } = entry
    const [formId, fields] = this.#write(entry)
    // Naming a column that refers to another table takes several times as long, even with the value that it has.
    const { changes } = this.#database
      .prepare(
        'UPDATE entries SET sortOrder = ?, fields = ?, updated_at = ?, deprecated_at = ? WHERE id = ? AND formId = ?',
      )
      .run(sortOrder, fields, updated_at, deprecated_at, id, formId)
    if (changes) return
    this.#database
      .prepare(
        'UPDATE entries SET sortOrder = ?, formId = ?, fields = ?, updated_at = ?, deprecated_at = ? WHERE id = ?',
      )
      .run(sortOrder, formId, fields, updated_at, deprecated_at, id)
  }
  /** Notes to whom an entry refers in other lists, so that it can follow when they change. */
  refer({ id }: ListEntry, before: readonly string[], uuids: readonly string[]): void {
    for (const uuid of difference(before, uuids))
      this.#database.prepare('DELETE FROM entryReferences WHERE uuid = ? AND entryId = ?').run(uuid, id)
    for (const uuid of difference(uuids, before))
      this.#database.prepare('INSERT OR IGNORE INTO entryReferences VALUES (?, ?)').run(uuid, id)
  }
  /** Those that refer to this one. */
  findReferring(uuid: string): Pick<ListEntry, 'listId' | 'uuid'>[] {
    return this.#database
      .prepare(
        'SELECT listId, entries.uuid FROM entryReferences JOIN entries ON entries.id = entryId WHERE entryReferences.uuid = ?',
      )
      .all(uuid) as unknown as Pick<ListEntry, 'listId' | 'uuid'>[]
  }
  delete(entry: ListEntry, now: string): void {
    this.#database.prepare('DELETE FROM entries WHERE id = ?').run(entry.id)
    noteGone(this.#database, entry, now)
  }

  #read({ formId, fields, id, uuid, shortId, listId, sortOrder, updated_at, deprecated_at }: Row): ListEntry {
    const { empty, stored } = this.#forms.get(formId)
    const entry: Values = { ...empty }
    const values = JSON.parse(fields)
    for (let place = 0; place < stored.length; place++) entry[stored[place] as string] = values[place]
    return Object.assign(entry, {
      id,
      uuid,
      shortId,
      listId,
      sortOrder,
      updated_at,
      deprecated_at,
    }) as unknown as ListEntry
  }
  /** By the time of their last change: so many at most, or fewer long ones. */
  readAfter(listId: number, { updated_at, id }: Watermark, limit: number): { entries: ListEntry[]; isEnd: boolean } {
    const rows = this.#database
      .prepare('SELECT * FROM entries WHERE listId = ? AND (updated_at, id) > (?, ?) ORDER BY updated_at, id LIMIT ?')
      .iterate(listId, updated_at, id, limit) as Iterable<unknown>
    const entries: ListEntry[] = []
    let length = 0
    for (const row of rows) {
      entries.push(this.#read(row as Row))
      length += (row as Row).fields.length
      if (length > maxReadAtOnce) return { entries, isEnd: false }
    }
    return { entries, isEnd: entries.length < limit }
  }
  find(listId: number, uuid: string): ListEntry | undefined {
    const row = this.#database.prepare('SELECT * FROM entries WHERE listId = ? AND uuid = ?').get(listId, uuid) as
      | Row
      | undefined
    return row && this.#read(row)
  }

  findUuid(listId: number, allId: AllId): string | undefined {
    // The plus keeps SQLite from walking through the list instead of looking the entry up.
    return this.#database
      .prepare('SELECT uuid FROM entries WHERE (id = ?2 OR shortId = ?2) AND +listId = ?1')
      .get(listId, allId)?.uuid as string | undefined
  }

  /** Those that were written or deleted after that time. */
  findChanged(listId: number, time: string): string[] {
    const rows = this.#database
      .prepare(
        'SELECT uuid FROM entries WHERE listId = ?1 AND updated_at > ?2 UNION SELECT uuid FROM deletedEntries WHERE listId = ?1 AND deleted_at > ?2',
      )
      .all(listId, time)
    return rows.map(({ uuid }) => uuid as string)
  }

  /** When anything about the entries of a list last changed. */
  findChangeTime(listId: number): string | null {
    const { time } = this.#database
      .prepare(
        `SELECT MAX(time) AS time FROM (SELECT MAX(updated_at) AS time FROM entries WHERE listId = ?1
        UNION ALL SELECT MAX(deleted_at) FROM deletedEntries WHERE listId = ?1)`,
      )
      .get(listId) as { time: string | null }
    return time
  }
}

/** Of these lists together. */
export function countUpTo(database: Database, most: number, listIds: readonly number[]): number {
  const find = database.prepare(
    'SELECT COUNT(*) AS count FROM (SELECT 1 FROM entries WHERE listId IN (SELECT value FROM json_each(?)) LIMIT ?)',
  )
  return (find.get(JSON.stringify(listIds), most) as { count: number }).count
}

/** Of the entries of these lists together, those behind the mark. It stops counting there. */
export function countsMoreThan(
  database: Database,
  count: number,
  listIds: readonly number[],
  after: Watermark = { updated_at: '', id: 0 },
): boolean {
  const find = database.prepare(
    'SELECT 1 FROM entries WHERE listId IN (SELECT value FROM json_each(?)) AND (updated_at, id) > (?, ?) LIMIT 1 OFFSET ?',
  )
  return find.get(JSON.stringify(listIds), after.updated_at, after.id, count) !== undefined
}

/** Whoever has a copy learns from this that the entry is not there any more. */
export const noteGone = (
  database: Database,
  { listId, uuid }: Pick<ListEntry, 'listId' | 'uuid'>,
  now: string,
  { restrictionsId = null, userId = null }: { restrictionsId?: string | null; userId?: number | null } = {},
) =>
  database
    .prepare('INSERT INTO deletedEntries (listId, uuid, deleted_at, restrictionsId, userId) VALUES (?, ?, ?, ?, ?)')
    .run(listId, uuid, now, restrictionsId, userId)

/** `findFile`: for the records of files that earlier versions have written into entries. They don't say who brought it. */
export function completeWith(
  elements: readonly ListElement[],
  person: EntryData['person'],
  findFile: (id: number) => StoredFile | undefined,
): CompleteEntry {
  const ofType = (name: 'Categories' | 'Files' | 'Persons') =>
    elements.filter(({ elementcategory }) => elementcategory === elementcategoriesByName[name].id)
  const categories = ofType('Categories').map(({ uuid, elementData }) => ({
    ids: `${uuid}_categories` as const,
    records: `${uuid}_categories_sort` as const,
    byId: new Map(elementData?.predefinedCategories?.map(category => [category.id, category])),
  }))
  const files = ofType('Files').map(({ uuid }) => `${uuid}_filesData` as const)
  const persons = ofType('Persons').map(({ uuid }) => ({
    ids: `${uuid}_persons` as const,
    records: `${uuid}_persons_sort` as const,
  }))
  const nameOf = (id: number | null | undefined) => (id == null ? null : (person(id)?.displayname ?? null))

  return entry => {
    for (const { ids, records, byId } of categories)
      if (entry[ids] !== undefined) entry[records] = (entry[ids] ?? []).flatMap(id => byId.get(id) ?? [])
    for (const { ids, records } of persons)
      if (entry[ids] !== undefined)
        entry[records] = (entry[ids] ?? []).map(id => getPerson({ person } as EntryData, id))
    for (const key of files)
      if (entry[key]?.length)
        entry[key] = (entry[key] as StoredFile[]).map(file => {
          const broughtBy = file.broughtBy === undefined ? findFile(file.id)?.broughtBy : file.broughtBy
          return nameUploader(broughtBy === file.broughtBy ? file : { ...file, broughtBy }, person)
        })
    entry.created_by_displayname = nameOf(entry.created_by)
    entry.updated_by_displayname = nameOf(entry.updated_by)
    if (entry.deprecated_by !== undefined) entry.deprecated_by_displayname = nameOf(entry.deprecated_by)
  }
}
