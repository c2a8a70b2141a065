import { expect, test } from 'vitest'
import { openData } from './server'

test('a later database in memory is like the first, which took all steps', () => {
  const first = openData({ data: ':memory:' }).database
  const second = openData({ data: ':memory:' }).database
  const contents = (database: typeof first) => {
    const read = (query: string) => database.prepare(query).all()
    const schema = read('SELECT type, name, sql FROM sqlite_schema ORDER BY type, name') as Record<string, string>[]
    const tables = schema.filter(({ type }) => type === 'table')
    return {
      schema,
      rows: tables.map(({ name }) => [name, read(`SELECT * FROM "${name}"`)]),
      settings: read('PRAGMA foreign_keys'),
    }
  }
  expect(contents(second)).toEqual(contents(first))
  expect(contents(second).rows).toContainEqual(['clock', [expect.anything()]])
})
