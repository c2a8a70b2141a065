/**
 * Databases in memory, one after the other: a test run opens thousands. The steps lead to the first one only; the others
 * begin with what these steps have made, which takes a tenth of the time.
 */
import { openDatabase } from './database'
import type { Database } from './runtime'

interface SchemaRow {
  type: 'table' | 'index' | 'trigger' | 'view'
  name: string
  sql: string
}

/** The statements that make an empty database like this one. */
export function scriptOf(database: Database): string {
  const schema = database
    .prepare('SELECT type, name, sql FROM sqlite_schema WHERE sql IS NOT NULL ORDER BY rowid')
    .all() as unknown as SchemaRow[]
  const tables = schema.filter(({ type }) => type === 'table')
  // Triggers come last: these rows are already as their triggers left them.
  const others = schema.filter(({ type }) => type !== 'table')
  const isOfSystem = ({ name }: SchemaRow) => name.startsWith('sqlite_')
  return [
    ...tables.filter(table => !isOfSystem(table)).map(({ sql }) => sql),
    ...tables.flatMap(({ name }) => rowsOf(database, name)),
    ...others.map(({ sql }) => sql),
  ].join(';\n')
}

function rowsOf(database: Database, table: string): string[] {
  const columns = database.prepare('SELECT name FROM pragma_table_info(?)').all(table) as { name: string }[]
  const values = columns.map(({ name }) => `quote("${name}")`).join(` || ',' || `)
  const rows = database.prepare(`SELECT ${values} AS "values" FROM "${table}"`).all() as { values: string }[]
  return rows.map(row => `INSERT INTO "${table}" VALUES (${row.values})`)
}

/** Opens databases like the one that `migrate` makes. */
export function inMemory(migrate: (database: Database) => void): () => Database {
  let script: string | undefined
  return () => {
    const database = openDatabase(':memory:')
    if (script === undefined) {
      migrate(database)
      script = scriptOf(database)
    } else database.exec(`BEGIN; ${script}; COMMIT`)
    return database
  }
}
