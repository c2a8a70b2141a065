/** The folder of the data, before anything is opened in it. What is wrong there is told in a sentence. */
import { accessSync, chmodSync, constants, existsSync, mkdirSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { SetupError } from './log'
import type { Database } from './runtime'

export const databaseFile = 'tavrik.sqlite'
export const lockFile = 'tavrik.lock'

const wayOut = 'Put a backup in its place, as the README says, or name another folder: npm start -- --data another'

/** ENOSPC, SQLITE_FULL, and SQLITE_IOERR_SHMSIZE: the database needs a file beside it even to be read. */
export const isDiskFull = ({ code, errcode }: NodeJS.ErrnoException & { errcode?: number }): boolean =>
  code === 'ENOSPC' || errcode === 13 || errcode === 4874

/** Only its owner gets in: it holds what everybody has written, and links that open accounts. */
export function prepareFolder(folder: string): void {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    accessSync(folder, constants.R_OK | constants.W_OK | constants.X_OK)
  } catch {
    throw new SetupError(
      `The data folder ${folder} can not be written to. Change its owner or its rights, or name another one: --data`,
    )
  }
  if (process.platform !== 'win32' && statSync(folder).uid === process.getuid?.()) chmodSync(folder, 0o700)
  refuseLostDatabase(folder)
  // Whoever copies the folder finds it also before there are any.
  mkdirSync(join(folder, 'files'), { recursive: true, mode: 0o700 })
  refuseForeignFiles(folder)
}

/** A new database beside the files of an old one would look as if everything was gone. */
function refuseLostDatabase(folder: string): void {
  const file = join(folder, databaseFile)
  if (existsSync(file) && statSync(file).size > 0) return
  const stored = existsSync(join(folder, 'files')) ? readdirSync(join(folder, 'files')) : []
  const isUsed =
    stored.some(name => name !== 'unfinished') || readdirSync(folder).some(name => /^tavrik-before-/.test(name))
  if (isUsed)
    throw new SetupError(
      `The database ${file} is empty or missing, but files of an earlier installation lie beside it. ${wayOut}`,
    )
}

/**
 * A backup that somebody else has put there, say, or what a first start under another account has left. The database
 * would fail with its first write, and files with the first upload.
 */
function refuseForeignFiles(folder: string): void {
  const files = join(folder, 'files')
  const ofDatabase = ['', '-wal', '-shm'].map(end => join(folder, databaseFile + end))
  const written = [join(folder, lockFile), ...ofDatabase, files]
  for (const each of written) refuseForeign(each)
  for (const each of readdirSync(files)) refuseForeign(join(files, each))
}

function refuseForeign(path: string): void {
  try {
    if (existsSync(path)) accessSync(path, constants.R_OK | constants.W_OK)
  } catch {
    throw new SetupError(`${path} can not be written to. Give the whole folder to the account that runs the server`)
  }
}

/** Damaged pages would be noticed by the first who needs them. */
export function checkDatabase(file: string, open: () => Database): Database {
  let database: Database | undefined
  try {
    database = open()
    const [found] = database.prepare('PRAGMA quick_check(1)').all() as { quick_check: string }[]
    if (found?.quick_check === 'ok') return database
  } catch (error) {
    // SQLite says in these words that what it reads is no database, or not a sound one.
    if (!(error instanceof Error && /malformed|not a database|disk image/.test(error.message))) throw error
  }
  if (database?.isOpen) database.close()
  throw new SetupError(`The database ${file} is damaged. ${wayOut}`)
}
