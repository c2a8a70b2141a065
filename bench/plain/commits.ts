/** Rows into SQLite, one commit each, as fast as one connection can. */
import { DatabaseSync } from '@photostructure/sqlite'

export function writeRows(file: string, milliseconds: number): number {
  const database = new DatabaseSync(file)
  database.exec(
    'PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA temp_store = MEMORY; PRAGMA cache_size = -64000; PRAGMA wal_autocheckpoint = 4000',
  )
  database.exec('CREATE TABLE entries (id INTEGER PRIMARY KEY, uuid TEXT, title TEXT) STRICT')
  const insert = database.prepare('INSERT INTO entries (uuid, title) VALUES (?, ?)')
  const write = () => {
    const began = performance.now()
    let count = 0
    for (; performance.now() - began < milliseconds; count++) insert.run(crypto.randomUUID(), `Entry ${count}`)
    return count
  }
  // Commits are slower while the log's file still grows.
  write()
  const count = write()
  database.close()
  return (count * 1000) / milliseconds
}
