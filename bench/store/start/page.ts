/**
 * Runs in the browser, since only there the records lie on a disk: ours as the store keeps them, the others one by one.
 */
import 'temporal-polyfill/global'
import type { ListEntry } from '#contract/entries'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { makeRandom } from '#shared/utils/random'
import { makeStore } from '../../../sdk/host/store'
import { makeInMemoryDb } from '../../../sdk/storage/in-memory-db'
import { makeOfflineDatabase } from '../../../sdk/storage/offline-database'
import { entries, stages } from '../../entries'
import { readRecords, writeRecords } from '../../plain/records'

const listId = 1
const { uuid } = makeRandom(3)
const fields = (['Textfield', 'Categories', 'Date', 'Persons', 'Number'] as const).map((type, index) => ({
  id: index + 1,
  uuid: uuid(),
  listId,
  name: type,
  elementcategory: elementcategoriesByName[type].id,
  isPrimary: index === 0,
}))
/**
 * The order follows the type names above, so a type that is added or moved there has to be moved
 * here too.
 */
const [title, stage, due, persons, number] = fields.map(field => field.uuid)

/**
 * The sort order runs against the order of making: of 100,000 entries the first gets 100,000 and
 * the last gets 1. The first page in ascending order thus holds the entries made last, and reading
 * in the order of making would not find it.
 */
const makeEntries = (count: number) =>
  entries(count).map((entry, index) => {
    // A value's key is its field's uuid with a suffix for the kind of value. Stages count from 1,
    // so the first of `stages` becomes 1, and a person's number is what follows the first seven
    // characters.
    const values = {
      id: index + 1,
      uuid: entry.id,
      shortId: `e${index}`,
      listId,
      sortOrder: count - index,
      displayString: entry.title,
      created_at: entry.created,
      updated_at: entry.updated,
      deprecated_at: null,
      created_by: 1,
      [`${title}_text`]: entry.title,
      [`${title}_searchText`]: entry.title,
      [`${stage}_categories`]: [stages.indexOf(entry.stage as 'Idea') + 1],
      [`${due}_date`]: entry.due,
      [`${due}_hasTime`]: false,
      [`${persons}_persons`]: entry.persons.map(person => Number(person.slice(7))),
      [`${number}_number`]: entry.number,
    }
    return values as unknown as ListEntry
  })

export const bench = {
  // Lays the same array down for both sides, since `measureStart` throws when `open` and
  // `readPlainly` answer with different uuids.
  async fill(count: number): Promise<void> {
    const listEntries = makeEntries(count)
    const db = makeInMemoryDb({ emitEvent: () => {} }, makeOfflineDatabase())
    await db.update(step => step.set('LIST_SYNCHRONIZATION', { listId }, { listId, wasSynchronizedAtLeastOnce: true }))
    await db.update(step => {
      step.set('LIST_ELEMENTS', { listId }, Object.fromEntries(fields.map(field => [field.uuid, field])))
      step.set('LIST_ENTRIES', { listId }, listEntries as never)
    })
    await writeRecords(listEntries)
  },
  /** From a store that knows nothing yet to the first page of the list. */
  async open(): Promise<{ time: number; uuids: string[] }> {
    // Before the store is made, so that making it counts as well.
    const began = performance.now()
    const store = makeStore({ serverUrl: '', appType: 'base', clientVersion: '1', pretendToBeOffline: true }, () => {})
    const params = { orderBy: [{ column: 'sortOrder', direction: 'asc' }] }
    const page = (await store.answer({
      type: 'loadRequest',
      resource: 'LIST_ENTRIES',
      function: 'load',
      identifiers: { listId },
      params,
    })) as ListEntry[]
    // The time is taken before the uuids are collected, which therefore adds nothing to it.
    return { time: performance.now() - began, uuids: page.map(entry => entry.uuid) }
  },
  async readPlainly(): Promise<{ time: number; uuids: string[] }> {
    const began = performance.now()
    const records = (await readRecords()) as ListEntry[]
    // Taken before the sorting, so that the plain side is charged for reading alone.
    const time = performance.now() - began
    // As many as the store's first page has to hold, or the comparison of uuids fails. Of 100,000
    // entries these are the sort orders 1 to 100.
    const first = records.sort((a, b) => Number(a.sortOrder) - Number(b.sortOrder)).slice(0, 100)
    return { time, uuids: first.map(entry => entry.uuid) }
  },
}
// Comes last, as `measureStart` waits for this name before it calls anything.
Object.assign(window, { bench })
