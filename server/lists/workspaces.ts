/** The workspaces and lists that somebody sees. */
import { groupBy } from 'es-toolkit'
import type { Workspace } from '#contract/lists'
import { findSeenPlaces } from '../rights/rights'
import type { Caller, Database } from '../runtime'
import { findRecords } from './records'
import { showList } from './show-list'

const readLive = <Name extends 'lists' | 'workspaces'>(database: Database, name: Name, ids: readonly number[]) =>
  findRecords(
    database,
    name,
    'deprecated_at IS NULL AND id IN (SELECT value FROM json_each(?)) ORDER BY sortOrder, id',
    JSON.stringify(ids),
  )

/** Also the workspaces in which somebody sees no more than a list. */
export function readWorkspacesWithLists(database: Database, caller: Caller): Workspace[] {
  const { workspaceIds, listIds } = findSeenPlaces({ database, caller })
  const seenLists = readLive(database, 'lists', listIds).map(list => showList({ database, caller }, list))
  const lists = groupBy(seenLists, ({ workspaceId }) => workspaceId)
  const workspaces = readLive(database, 'workspaces', [...workspaceIds, ...Object.keys(lists).map(Number)])
  return workspaces.map(workspace => ({ ...workspace, lists: lists[workspace.id] ?? [] }))
}
