/**
 * What devices have copied since a backup was made exists no more once it is restored, and no time stamp tells them. So a
 * database that lies in another file than before begins a new era, and all copies of the one before are outdated.
 */
import { randomBytes } from 'node:crypto'
import { statSync } from 'node:fs'
import type { Database } from '../runtime'

/** A copy has another number, and even where it was given the number again, another birth. */
function identify(file: string): string {
  const { ino, birthtimeNs, ctimeNs } = statSync(file, { bigint: true })
  // Some disks know no birth, and give the time of the last change.
  return birthtimeNs === ctimeNs ? `${ino}` : `${ino} ${birthtimeNs}`
}

export function beginEra(database: Database, path: string): void {
  const file = identify(path)
  const known = database.prepare('SELECT file FROM era').get() as { file: string } | undefined
  if (!known) database.prepare("INSERT INTO era (name, file) VALUES ('', ?)").run(file)
  else if (known.file !== file)
    database.prepare('UPDATE era SET name = ?, file = ?').run(randomBytes(6).toString('hex'), file)
}

/** Empty before anything was restored. */
export const readEra = (database: Database): string =>
  (database.prepare('SELECT name FROM era').get()?.name as string) ?? ''
