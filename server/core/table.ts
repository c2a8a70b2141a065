/**
 * Records that lie in a table as they are: a column a field, objects as JSON, truths as numbers. Names of tables,
 * columns and conditions are written in the code; values are bound.
 */
import type { AllId } from '#contract/define'
import { isUuid } from '#contract/values'
import { TavrikError } from '#shared/errors/errors'
import { makeShortId } from '../accounts/people'
import type { Database } from '../runtime'
import { nextHiddenId } from './hidden-ids'
import { remembered } from './remembered'

type Row = Record<string, unknown>
export interface Columns {
  objects?: readonly string[]
  truths?: readonly string[]
  hasShortId?: boolean
  hasHiddenId?: boolean
}

export interface Table<T> {
  name: string
  /** `where` may go on with ORDER BY and LIMIT. */
  findAll(database: Database, where: string, ...values: (string | number | null)[]): T[]
  find(database: Database, id: number): T | undefined
  get(database: Database, id: number): T
  /** By its id, its uuid or its short id. */
  getByAllId(database: Database, allId: AllId): T
  /** The keys are columns: what comes from outside is picked before. A uuid that is there already is refused. */
  add(database: Database, record: Omit<T, 'id' | 'shortId'>): T
  /** Absent values stay as they are. */
  change(database: Database, id: number, values: Partial<T>): T
}

/** In characters. Settings grow with each change that names other keys, and are read with every look at their record. */
const maxObjectLength = 4_000_000

function asColumn(value: unknown) {
  if (value === undefined || value === null) return null
  if (typeof value === 'boolean') return Number(value)
  if (typeof value !== 'object' || value instanceof Uint8Array) return value
  const text = JSON.stringify(value)
  if (text.length > maxObjectLength) throw new TavrikError('API_LIMIT_EXCEEDED', 'This record holds too much')
  return text
}

/**
 * In characters. Reading longer ones takes a moment, such as the places of 10,000 entries on a map, and whoever looks for
 * a record among others needs little of them.
 */
const maxReadAtOnce = 10_000
const unreadLengths = new WeakMap<object, number>()
/** What a record holds in its long objects, which are read when somebody looks at them. */
export const countUnread = (record: object): number => unreadLengths.get(record) ?? 0

function readObject(row: Row, key: string): void {
  const text = row[key]
  if (typeof text !== 'string') return
  if (text.length <= maxReadAtOnce) {
    row[key] = JSON.parse(text)
    return
  }
  unreadLengths.set(row, countUnread(row) + text.length)
  let read = () => {
    const value = JSON.parse(text)
    read = () => value
    return value
  }
  const set = (value: unknown) => {
    read = () => value
  }
  Object.defineProperty(row, key, { get: () => read(), set, enumerable: true, configurable: true })
}

function found<T>(record: T | undefined): T {
  if (!record) throw new TavrikError('NOT_FOUND')
  return record
}

/** The column in which an id from outside may stand. Its form decides: so nobody's uuid is taken for another's short id. */
export const columnOfAllId = (allId: AllId): 'id' | 'uuid' | 'shortId' =>
  typeof allId === 'number' ? 'id' : isUuid(allId) ? 'uuid' : 'shortId'

const knownColumns = remembered(
  [],
  (database, name: string) =>
    new Set(
      database
        .prepare(`PRAGMA table_info(${name})`)
        .all()
        .map(column => column.name),
    ),
)

/** Their names become part of a statement, so only those of real columns do. */
function columnsOf(database: Database, name: string, values: object): [string, unknown][] {
  const known = knownColumns(database, name)
  const columns = Object.entries(values).filter(([, value]) => value !== undefined)
  if (!columns.every(([column]) => known.has(column)))
    throw new TavrikError('API_VALIDATION_FAILED', `There is no such field in ${name}`)
  return columns
}

export function table<T extends object>(
  name: string,
  { objects = [], truths = [], hasShortId = false, hasHiddenId = false }: Columns = {},
): Table<T> {
  const findAll: Table<T>['findAll'] = (database, where, ...values) =>
    (database.prepare(`SELECT * FROM ${name} WHERE ${where}`).all(...values) as Row[]).map(row => {
      for (const key of objects) readObject(row, key)
      for (const key of truths) if (typeof row[key] === 'number') row[key] = row[key] === 1
      return row as T
    })
  const find: Table<T>['find'] = (database, id) => findAll(database, 'id = ?', id)[0]
  const get: Table<T>['get'] = (database, id) => found(find(database, id))

  return {
    name,
    findAll,
    find,
    get,
    getByAllId(database, allId) {
      const column = columnOfAllId(allId)
      return found(column === 'shortId' && !hasShortId ? undefined : findAll(database, `${column} = ?`, allId)[0])
    },
    add(database, record) {
      const { uuid } = record as { uuid?: string }
      if (uuid !== undefined && !isUuid(uuid)) throw new TavrikError('API_VALIDATION_FAILED', 'uuid is no uuid')
      if (uuid && database.prepare(`SELECT 1 FROM ${name} WHERE uuid = ?`).get(uuid))
        throw new TavrikError('RESOURCE_ALREADY_EXISTS')
      const own = {
        ...(hasShortId && { shortId: makeShortId() }),
        ...(hasHiddenId && { id: nextHiddenId(database, name) }),
      }
      const columns = columnsOf(database, name, { ...record, ...own })
      const { lastInsertRowid } = database
        .prepare(
          `INSERT INTO ${name} (${columns.map(([column]) => `"${column}"`).join()}) VALUES (${columns.map(() => '?').join()})`,
        )
        .run(...columns.map(([, value]) => asColumn(value)))
      return get(database, Number(lastInsertRowid))
    },
    change(database, id, values) {
      const columns = columnsOf(database, name, values)
      if (columns.length) {
        const settings = columns.map(([column]) => `"${column}" = ?`).join()
        database
          .prepare(`UPDATE ${name} SET ${settings} WHERE id = ?`)
          .run(...columns.map(([, value]) => asColumn(value)), id)
      }
      return get(database, id)
    },
  }
}
