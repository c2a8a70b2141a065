/** The workspaces and lists that somebody sees. */
import { groupBy } from 'es-toolkit'
import type { List, Workspace } from '#contract/lists'
import type { User } from '#contract/users'
import { findPlacesOf, findSeenPlaces } from '../rights/rights'
import type { Caller, Database } from '../runtime'
import { findRecords } from './records'
import { showList } from './show-list'

/** A person's id, or whoever asks: that one also sees the list whose password he gave. */
type Seer = number | Caller

const findPlaces = (database: Database, seer: Seer) =>
  typeof seer === 'number' ? findPlacesOf(database, seer) : findSeenPlaces({ database, caller: seer })

const readLive = <Name extends 'lists' | 'workspaces'>(database: Database, name: Name, ids: readonly number[]) =>
  findRecords(
    database,
    name,
    'deprecated_at IS NULL AND id IN (SELECT value FROM json_each(?)) ORDER BY sortOrder, id',
    JSON.stringify(ids),
  )

export const readSeenLists = (database: Database, seer: Seer): List[] =>
  readLive(database, 'lists', findPlaces(database, seer).listIds)

/** Also the workspaces in which somebody sees no more than a list. */
export function readWorkspacesWithLists(database: Database, seer: Seer): Workspace[] {
  const { workspaceIds, listIds } = findPlaces(database, seer)
  const caller = typeof seer === 'number' ? { user: { id: seer } as User } : seer
  const seenLists = readLive(database, 'lists', listIds).map(list => showList({ database, caller }, list))
  const lists = groupBy(seenLists, ({ workspaceId }) => workspaceId)
  const workspaces = readLive(database, 'workspaces', [...workspaceIds, ...Object.keys(lists).map(Number)])
  return workspaces.map(workspace => ({ ...workspace, lists: lists[workspace.id as number] ?? [] }))
}
