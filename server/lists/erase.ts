/**
 * Deletes a list with all that any area keeps of it. The tables themselves say what that is, so no area can be
 * forgotten.
 */
import { answersTo } from '../belongings/areas'
import type { Database } from '../runtime'

interface Reference {
  child: string
  column: string
  parentColumn: string | null
  /** The row is nothing without what it refers to. Others only lose the reference. */
  isPartOf: number
}

const findReferences = (database: Database, table: string) =>
  database
    .prepare(
      `SELECT tables.name AS child, keys."from" AS "column", keys."to" AS parentColumn, columns."notnull" OR keys.on_delete = 'CASCADE' AS isPartOf
      FROM sqlite_schema AS tables, pragma_foreign_key_list(tables.name) AS keys, pragma_table_info(tables.name) AS columns
      WHERE tables.type = 'table' AND keys."table" = ?1 AND tables.name != ?1 AND columns.name = keys."from"`,
    )
    .all(table) as unknown as Reference[]

/** All names come from the schema; `?1` is the id. */
function eraseRows(database: Database, table: string, where: string, id: number): void {
  for (const { child, column, parentColumn, isPartOf } of findReferences(database, table)) {
    const referring = `"${column}" IN (SELECT "${parentColumn ?? 'id'}" FROM "${table}" WHERE ${where})`
    if (isPartOf) eraseRows(database, child, referring, id)
    else database.prepare(`UPDATE "${child}" SET "${column}" = NULL WHERE ${referring}`).run(id)
  }
  database.prepare(`DELETE FROM "${table}" WHERE ${where}`).run(id)
}

function erase(database: Database, table: 'lists' | 'workspaces', column: 'listId' | 'workspaceId', id: number): void {
  const parts = database
    .prepare(
      "SELECT tables.name FROM sqlite_schema AS tables, pragma_table_info(tables.name) AS columns WHERE tables.type = 'table' AND columns.name = ?",
    )
    .all(column) as { name: string }[]
  for (const { name } of parts) eraseRows(database, name, `${column} = ?1`, id)
  eraseRows(database, table, 'id = ?1', id)
}
export function eraseList(database: Database, id: number): void {
  for (const follow of answersTo('list', 'deleted')) follow(database, id)
  erase(database, 'lists', 'listId', id)
}
export function eraseWorkspace(database: Database, id: number): void {
  for (const follow of answersTo('folder', 'deleted')) follow(database, id)
  erase(database, 'workspaces', 'workspaceId', id)
}
