import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { lockFile } from './data-folder'
import { holdData, migrate, openDatabase, openToRead } from './database'
import { defineTables } from './tables'

function openFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'tavrik-test-'))
  const database = openDatabase(join(folder, 'a.sqlite'))
  onTestFinished(() => {
    database.close()
    rmSync(folder, { recursive: true })
  })
  return { folder, database, backup: join(folder, 'before.sqlite') }
}

const first =
  "CREATE TABLE people (id INTEGER PRIMARY KEY, name TEXT NOT NULL) STRICT; INSERT INTO people VALUES (1, 'Mara')"
const referring =
  "CREATE TABLE pets (name TEXT, owner INTEGER REFERENCES people ON DELETE CASCADE) STRICT; INSERT INTO pets VALUES ('Rex', 1)"
/** A table made anew is dropped in between, which must not take the rows that refer to it along. */
const madeAnew = `CREATE TABLE others (id INTEGER PRIMARY KEY, name TEXT, age INTEGER) STRICT; INSERT INTO others SELECT id, name, 3 FROM people;
  DROP TABLE people; ALTER TABLE others RENAME TO people`

test('an update takes the missing steps and leaves the file as it was beside the new one', () => {
  const { folder, database, backup } = openFolder()
  migrate(database, [defineTables('people', [first]), defineTables('pets', [referring])], backup)
  // Of a start that was ended while it copied.
  writeFileSync(join(folder, 'unfinished.sqlite'), 'half a copy')
  migrate(database, [defineTables('people', [first, madeAnew]), defineTables('pets', [referring])], backup)
  expect(database.prepare('SELECT pets.name, age FROM pets JOIN people ON owner = id').all()).toEqual([
    { name: 'Rex', age: 3 },
  ])
  const old = openDatabase(backup)
  onTestFinished(() => old.close())
  expect(old.prepare('SELECT * FROM people').all()).toEqual([{ id: 1, name: 'Mara' }])
  expect(readdirSync(folder)).not.toContain('unfinished.sqlite')
})

test.each([
  ['a step that fails', [first, 'CREATE TABLE more (id INTEGER) STRICT; SELECT 1 FROM nowhere'], 'no such table'],
  ['a step that leaves rows without those they refer to', [first, 'DELETE FROM people'], 'pets'],
  ['an older program', [], 'newer version'],
])('%s changes nothing', (_case, steps, message) => {
  const { database, folder } = openFolder()
  migrate(database, [defineTables('people', [first]), defineTables('pets', [referring])])
  expect(() => migrate(database, [defineTables('people', steps), defineTables('pets', [referring])])).toThrow(message)
  expect(database.prepare("SELECT name FROM sqlite_schema WHERE name = 'more'").all()).toEqual([])
  expect(database.prepare('SELECT count(*) AS count FROM people').get()).toEqual({ count: 1 })
  expect(readdirSync(folder).filter(name => name.endsWith('.sqlite'))).toEqual(['a.sqlite'])
})

test('two servers never share their data, and nothing else is taken for a second one', () => {
  const { folder } = openFolder()
  const letGo = holdData(folder)
  expect(() => holdData(folder)).toThrow('--data')
  letGo()
  holdData(folder)()
  writeFileSync(join(folder, lockFile), 'x'.repeat(4096))
  expect(() => holdData(folder)).toThrow('not a database')
})

test('a server can be stopped while its disk is full', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavrik-test-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'a.sqlite')
  const database = openDatabase(file)
  database.exec(first)
  vi.spyOn(database, 'exec').mockImplementation(() => {
    throw Object.assign(new Error('database or disk is full'), { errcode: 13 })
  })
  database.close()
  expect(database.isOpen).toBe(false)
  expect(openToRead(file).prepare('SELECT name FROM people').get()).toEqual({ name: 'Mara' })
})
