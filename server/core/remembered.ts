/**
 * Reads that every request needs, of tables that seldom change: they are answered from memory until one of these is
 * written.
 *
 * Always true: what is remembered is what the database would say. Triggers tell of each write, whoever makes it, and
 * whatever is rolled back takes all that was remembered along. Callers share the answer, so nobody may change it.
 */
import type { Database } from '../runtime'

const maxRemembered = 10_000

/** What each read rests on. */
const reads: { tables: readonly string[]; keyColumn: string | undefined }[] = []
const memories = new WeakMap<Database, Map<unknown, unknown>[]>()

/**
 * To be called while the file loads. What is not found is not remembered: anybody can ask for anything. Where the key
 * stands in a column of these tables, a write there concerns no other key.
 */
export function remembered<Key, Value>(
  tables: readonly string[],
  read: (database: Database, key: Key) => Value,
  keyColumn?: string,
): typeof read {
  const number = reads.push({ tables, keyColumn }) - 1
  return (database, key) => {
    const memory = memories.get(database)?.[number] as Map<Key, Value> | undefined
    const known = memory?.get(key)
    if (known !== undefined) return known
    const value = read(database, key)
    if (memory?.size === maxRemembered) memory.clear()
    if (value !== undefined) memory?.set(key, value)
    return value
  }
}

/** Has to follow a rollback. */
export function forgetReads(database: Database): void {
  for (const memory of memories.get(database) ?? []) memory.clear()
}

/** For the one connection that writes. */
export function rememberReads(database: Database): void {
  const own = reads.map(() => new Map())
  memories.set(database, own)
  database.function('forgetReads', (number: unknown) => {
    own[number as number]?.clear()
    return null
  })
  database.function('forgetRead', (number: unknown, key: unknown) => {
    own[number as number]?.delete(key)
    return null
  })
  const rowsOf = { INSERT: ['NEW'], UPDATE: ['OLD', 'NEW'], DELETE: ['OLD'] }
  for (const [number, { tables, keyColumn }] of reads.entries())
    for (const table of tables)
      for (const [write, rows] of Object.entries(rowsOf)) {
        const calls = keyColumn
          ? rows.map(row => `forgetRead(${number}, ${row}.${keyColumn})`)
          : [`forgetReads(${number})`]
        database.exec(
          `CREATE TEMP TRIGGER forget_${number}_${table}_${write} AFTER ${write} ON ${table} BEGIN SELECT ${calls.join()}; END`,
        )
      }
}
