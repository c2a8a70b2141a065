import { expect, test } from 'vitest'
import { openContent } from '../lists/testing-content'
import { belongings } from './areas'

test('each table that names an entry, a list or a folder has an area that says what becomes of it', async () => {
  const { runtime } = await openContent()
  const columns = runtime.database
    .prepare(
      `SELECT tables.name AS "table", columns.name AS "column", keys."table" AS owner FROM sqlite_schema AS tables, pragma_table_info(tables.name) AS columns
      LEFT JOIN pragma_foreign_key_list(tables.name) AS keys ON keys."from" = columns.name WHERE tables.type = 'table'`,
    )
    .all() as { table: string; column: string; owner: string | null }[]
  const naming = columns.filter(
    ({ column, owner }) =>
      /(list|entry|workspace|resource)(Id|Uuid)$/i.test(column) || /^(entries|lists|workspaces)$/.test(owner ?? ''),
  )
  const answered = belongings.flatMap(({ tables }) => tables)
  expect(answered.toSorted()).toEqual([...new Set(naming.map(({ table }) => table))].sort())
})
