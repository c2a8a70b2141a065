/** The database file, and the steps that bring it to what the areas describe. */
import { renameSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { DatabaseSync } from '@photostructure/sqlite'
import { isDiskFull, lockFile, prepareFolder } from './data-folder'
import { SetupError } from './log'
import type { Database } from './runtime'
import type { Tables } from './tables'

/**
 * Keeps its prepared statements: preparing takes fifty times as long as running. `iterate` one to its end, since all
 * share it.
 */
class ReadyDatabase extends DatabaseSync {
  readonly #known = new Map<string, ReturnType<Database['prepare']>>()

  override prepare(text: string) {
    const known = this.#known.get(text)
    if (known) return known
    if (this.#known.size === 1000) this.#known.clear()
    const statement = super.prepare(text)
    this.#known.set(text, statement)
    return statement
  }
}

class WritingDatabase extends ReadyDatabase {
  /** The kept statements hold the log open, so it is emptied here: then the one file holds everything. */
  override close() {
    try {
      this.exec('PRAGMA wal_checkpoint(TRUNCATE)')
    } catch (error) {
      // The next start reads the log.
      if (!isDiskFull(error as Error)) throw error
    } finally {
      super.close()
    }
  }
}

export function openDatabase(file: string): Database {
  const database = new WritingDatabase(file)
  database.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA busy_timeout = 5000')
  // Every write has a savepoint, whose pages would go through a file of their own. The longer the log, the fewer pages
  // are copied twice.
  database.exec('PRAGMA temp_store = MEMORY; PRAGMA cache_size = -64000; PRAGMA wal_autocheckpoint = 4000')
  return database
}

/** For another thread. It sees what is committed, and holds up no write. */
export const openToRead = (file: string): Database => new ReadyDatabase(file, { readOnly: true, timeout: 5000 })

/**
 * Two servers on the same data would not know of each other's changes. The system itself lets go when the process ends.
 * Returns how to let go before.
 */
export function holdData(folder: string): () => void {
  prepareFolder(folder)
  const lock = new DatabaseSync(join(folder, lockFile), { timeout: 0 })
  try {
    lock.exec('BEGIN EXCLUSIVE')
  } catch (error) {
    lock.close()
    // SQLITE_BUSY. On a full disk nobody gets the lock either.
    if ((error as { errcode?: number }).errcode !== 5) throw error
    throw new SetupError(
      'Another server works with this data already. Stop it, or name another folder: npm start -- --data another',
    )
  }
  return () => lock.close()
}

function inOrder(areas: readonly Tables[]): Tables[] {
  const withNeeded = (tables: Tables): Tables[] => [
    ...areas.filter(({ area }) => tables.after?.includes(area)).flatMap(withNeeded),
    tables,
  ]
  return [...new Set(areas.flatMap(withNeeded))]
}

/** Under its name only once it is whole. What a start has left that was ended meanwhile would stop each one after it. */
function copyTo(database: Database, file: string): void {
  const unfinished = join(dirname(file), 'unfinished.sqlite')
  rmSync(unfinished, { force: true })
  database.prepare('VACUUM INTO ?').run(unfinished)
  renameSync(unfinished, file)
}

/**
 * Takes all missing steps at once, or none. Whoever wants to go back to the version before finds the file as it was
 * beside it.
 * Steps only go forward: a database that has more of them belongs to a newer program.
 */
export function migrate(database: Database, areas: readonly Tables[], backup?: string): void {
  database.exec('CREATE TABLE IF NOT EXISTS tableSteps (area TEXT PRIMARY KEY, done INTEGER NOT NULL) STRICT')
  const rows = database.prepare('SELECT area, done FROM tableSteps').all() as { area: string; done: number }[]
  const done = new Map(rows.map(row => [row.area, row.done]))
  const known = new Map(areas.map(({ area, steps }) => [area, steps.length]))
  if (rows.some(row => row.done > (known.get(row.area) ?? 0))) {
    throw new SetupError(
      'A newer version of Tavrik has already changed this data. Start that version, or name another folder: --data',
    )
  }

  const missing = inOrder(areas).filter(({ area, steps }) => (done.get(area) ?? 0) < steps.length)
  if (missing.length === 0) return
  if (backup && rows.length > 0) copyTo(database, backup)
  // Tables may refer to others that come later, and a table that is made anew must not take the rows of others along.
  database.exec('PRAGMA foreign_keys = OFF; BEGIN IMMEDIATE')
  try {
    for (const { area, steps } of missing) {
      for (const step of steps.slice(done.get(area) ?? 0)) {
        if (typeof step === 'string') database.exec(step)
        else step(database)
      }
      database
        .prepare('INSERT INTO tableSteps VALUES (?, ?) ON CONFLICT DO UPDATE SET done = excluded.done')
        .run(area, steps.length)
    }
    const [broken] = database.prepare('PRAGMA foreign_key_check').all() as { table: string }[]
    if (broken) throw new Error(`After the update, rows of ${broken.table} refer to others that are missing`)
    database.exec('COMMIT')
  } finally {
    if (database.isTransaction) database.exec('ROLLBACK')
    database.exec('PRAGMA foreign_keys = ON')
  }
}
