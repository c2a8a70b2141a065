import type { Database } from '../runtime'

/** When the rows of one list, workspace or person last changed. The names are written in the code. */
export const findChangeTime = (
  database: Database,
  table: string,
  owner: 'listId' | 'workspaceId' | 'userId',
  id: number,
): string | null => database.prepare(`SELECT MAX(updated_at) AS time FROM ${table} WHERE ${owner} = ?`).get(id).time
