/**
 * Whoever may archive a list or workspace may also bring it back. What lies in an archived workspace bears that one's
 * time, so a record alone says whether it is archived, and what went together comes back together.
 */
import type { List, Workspace } from '#contract/lists'
import { neededRights } from '#contract/rights'
import { TavrikError } from '#shared/errors/errors'
import {
  type AccessTarget,
  findRight,
  listTarget,
  permits,
  type ReadContext,
  requireRightOrManagement,
  workspaceTarget,
} from '../rights/rights'
import type { Database } from '../runtime'
import { findRecords, getRecord } from './records'
import { showList } from './show-list'

const permissionFor = ({ resourceType }: AccessTarget) =>
  resourceType === 'List' ? neededRights.DEPRECATE_LIST : neededRights.DEPRECATE_WORKSPACE
const evenIfArchived = { evenIfArchived: true } as const

export const requireMayArchive = (from: ReadContext, place: AccessTarget): void =>
  requireRightOrManagement(from, place, permissionFor(place), 'deprecateOrganizationResource', evenIfArchived)
const mayRestore = (from: ReadContext, place: AccessTarget) =>
  permits(findRight(from, place, evenIfArchived), permissionFor(place))

export function requireLiveWorkspace(database: Database, id: number | null): void {
  if (id !== null && getRecord(database, 'workspaces', id).deprecated_at)
    throw new TavrikError('NOT_ELIGIBLE', 'The workspace around it is archived')
}

const liveWorkspaces = 'SELECT id FROM workspaces WHERE deprecated_at IS NULL'
const newestFirst = 'ORDER BY deprecated_at DESC, id'

/** Those that this person could bring back, the last archived first. */
export const readArchivedLists = (from: ReadContext): List[] =>
  findRecords(
    from.database,
    'lists',
    `deprecated_at IS NOT NULL AND workspaceId IN (${liveWorkspaces}) ${newestFirst}`,
  ).filter(({ id }) => mayRestore(from, listTarget(id)))

export function readArchivedWorkspaces(from: ReadContext): Workspace[] {
  const { database } = from
  const listsOf = ({ id, deprecated_at }: Workspace) =>
    findRecords(
      database,
      'lists',
      'workspaceId = ? AND deprecated_at = ? ORDER BY sortOrder, id',
      id,
      deprecated_at as string,
    )
      .filter(list => findRight(from, listTarget(list.id), evenIfArchived))
      .map(list => showList(from, list))
  return findRecords(
    database,
    'workspaces',
    `deprecated_at IS NOT NULL AND (parentWorkspaceId IS NULL OR parentWorkspaceId IN (${liveWorkspaces})) ${newestFirst}`,
  )
    .filter(({ id }) => mayRestore(from, workspaceTarget(id)))
    .map(workspace => ({ ...workspace, lists: listsOf(workspace) }))
}
