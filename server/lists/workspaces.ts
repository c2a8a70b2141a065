/** The workspaces and lists that somebody sees. */
import { groupBy } from 'es-toolkit'
import type { List, Workspace } from '#contract/lists'
import type { Database } from '../runtime'
import { findRecords } from './records'

/** Those that an access names, and whatever lies in them and lets their people in. */
const seen = `
  WITH RECURSIVE own AS (SELECT resourceType, resourceId FROM accesses WHERE userId = ?1 AND deprecated_at IS NULL),
  seenWorkspaces (id) AS (
    SELECT resourceId FROM own WHERE resourceType = 'Workspace'
    UNION SELECT workspaces.id FROM workspaces JOIN seenWorkspaces ON parentWorkspaceId = seenWorkspaces.id WHERE visibility = 1),
  seenLists (id, workspaceId) AS (
    SELECT id, workspaceId FROM lists WHERE deprecated_at IS NULL
      AND (id IN (SELECT resourceId FROM own WHERE resourceType = 'List') OR visibility = 1 AND workspaceId IN seenWorkspaces))`

export const readSeenLists = (database: Database, userId: number): List[] =>
  findRecords(database, 'lists', `id IN (${seen} SELECT id FROM seenLists) ORDER BY sortOrder, id`, userId)

/** Also the workspaces in which somebody sees no more than a list. */
export function readWorkspacesWithLists(database: Database, userId: number): Workspace[] {
  const ids = `${seen} SELECT id FROM seenWorkspaces UNION SELECT workspaceId FROM seenLists`
  const workspaces = findRecords(database, 'workspaces', `deprecated_at IS NULL AND id IN (${ids}) ORDER BY sortOrder, id`, userId)
  const lists = groupBy(readSeenLists(database, userId), ({ workspaceId }) => workspaceId)
  return workspaces.map(workspace => ({ ...workspace, lists: lists[workspace.id as number] ?? [] }))
}
