/**
 * Records that lie in a table as they are: a column a field, objects as JSON, truths as numbers. Names of tables,
 * columns and conditions are written in the code; values are bound.
 */
import type { AllId } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'
import { makeShortId } from '../accounts/people'
import type { Database } from '../runtime'

type Row = Record<string, unknown>
export interface Columns {
  objects?: readonly string[]
  truths?: readonly string[]
  hasShortId?: boolean
}

export interface Table<T> {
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

const asColumn = (value: unknown) => {
  if (value === undefined || value === null) return null
  if (typeof value === 'boolean') return Number(value)
  return typeof value === 'object' && !(value instanceof Uint8Array)
    ? JSON.stringify(value)
    : (value as string | number | Uint8Array)
}

function found<T>(record: T | undefined): T {
  if (!record) throw new TavrikError('NOT_FOUND')
  return record
}

export function table<T extends object>(
  name: string,
  { objects = [], truths = [], hasShortId = false }: Columns = {},
): Table<T> {
  const findAll: Table<T>['findAll'] = (database, where, ...values) =>
    (database.prepare(`SELECT * FROM ${name} WHERE ${where}`).all(...values) as Row[]).map(row => {
      for (const key of objects) if (typeof row[key] === 'string') row[key] = JSON.parse(row[key])
      for (const key of truths) if (typeof row[key] === 'number') row[key] = row[key] === 1
      return row as T
    })
  const find: Table<T>['find'] = (database, id) => findAll(database, 'id = ?', id)[0]
  const get: Table<T>['get'] = (database, id) => found(find(database, id))

  return {
    findAll,
    find,
    get,
    getByAllId: (database, allId) =>
      found(findAll(database, `id = ?1 OR uuid = ?1${hasShortId ? ' OR shortId = ?1' : ''}`, allId)[0]),
    add(database, record) {
      const { uuid } = record as { uuid?: string }
      if (uuid && database.prepare(`SELECT 1 FROM ${name} WHERE uuid = ?`).get(uuid))
        throw new TavrikError('RESOURCE_ALREADY_EXISTS')
      const columns = Object.entries({ ...record, ...(hasShortId && { shortId: makeShortId() }) }).filter(
        ([, value]) => value !== undefined,
      )
      const { lastInsertRowid } = database
        .prepare(
          `INSERT INTO ${name} (${columns.map(([column]) => `"${column}"`).join()}) VALUES (${columns.map(() => '?').join()})`,
        )
        .run(...columns.map(([, value]) => asColumn(value)))
      return get(database, Number(lastInsertRowid))
    },
    change(database, id, values) {
      const columns = Object.entries(values).filter(([, value]) => value !== undefined)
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
