/** Writes to lists and workspaces, and says what changed. Rights are checked before. */
import { isEqual } from 'es-toolkit'
import type { AllId } from '#contract/define'
import type { List, Workspace } from '#contract/lists'
import { inOrder } from '#shared/places/order'
import type { ResourceChange } from '../action'
import { findRight, listTarget, permits, type ReadContext, type WriteContext } from '../rights/rights'
import type { Database } from '../runtime'
import { changeRecord, findRecords, getId, getRecord } from './records'
import { showList } from './show-list'

export interface ListChange<T> {
  result: T
  changes: ResourceChange[]
}

export function changeList({ database, now }: WriteContext, id: number, values: Partial<List>): ListChange<List> {
  const before = getRecord(database, 'lists', id)
  const after = changeRecord(database, 'lists', id, { ...values, updated_at: now })
  return { result: after, changes: [{ resource: 'LIST', before, after }] }
}

export function changeWorkspace(
  { database, now }: WriteContext,
  id: number,
  values: Partial<Workspace>,
): ListChange<Workspace> {
  const before = getRecord(database, 'workspaces', id)
  const after = changeRecord(database, 'workspaces', id, { ...values, updated_at: now })
  return { result: after, changes: [{ resource: 'WORKSPACE', before, after }] }
}

/** The live ones, whoever may see them. */
export const readListsIn = (database: Database, workspaceId: number): List[] =>
  inOrder(findRecords(database, 'lists', 'workspaceId = ? AND deprecated_at IS NULL', workspaceId))
export const readWorkspacesIn = (database: Database, parentId: number): Workspace[] =>
  inOrder(findRecords(database, 'workspaces', 'parentWorkspaceId = ? AND deprecated_at IS NULL', parentId))

/**
 * Those that this person has made under these uuids before, as they may see them now: the answer got lost, and the same
 * is asked for again.
 */
export const findMadeLists = (from: ReadContext, wanted: readonly { uuid?: string | undefined }[]): List[] =>
  findRecords(
    from.database,
    'lists',
    'created_by = ? AND deprecated_at IS NULL AND uuid IN (SELECT value FROM json_each(?))',
    from.caller.user?.id ?? 0,
    JSON.stringify(wanted.map(({ uuid }) => uuid)),
  )
    .filter(({ id }) => permits(findRight(from, listTarget(id)), 'getList'))
    .map(list => showList(from, list))

/** The workspace and all below it, archived ones too, each behind its parent. */
export function readBranch(database: Database, id: number): Workspace[] {
  const branch = [getRecord(database, 'workspaces', id)]
  for (const parent of branch)
    branch.push(...findRecords(database, 'workspaces', 'parentWorkspaceId = ? ORDER BY sortOrder, id', parent.id))
  return branch
}

/** Writes those that stand elsewhere than before. */
export function placeLists(writing: WriteContext, lists: readonly List[]): ResourceChange[] {
  return lists.flatMap(({ id, workspaceId, sortOrder }) => {
    const before = getRecord(writing.database, 'lists', id)
    const isSame = isEqual([workspaceId, sortOrder], [before.workspaceId, before.sortOrder])
    return isSame ? [] : changeList(writing, id, { workspaceId, sortOrder }).changes
  })
}

/**
 * A number is taken as it is: the action says what there is to say of it, also when a repeat finds the record deleted.
 */
const idIn = (database: Database, table: 'lists' | 'workspaces', allId: AllId) =>
  typeof allId === 'number' ? allId : getId(database, table, allId)
export const listOf = ({ database, path }: { database: Database; path: { listAllId: AllId } }) => ({
  id: idIn(database, 'lists', path.listAllId),
})
export const workspaceOf = ({ database, path }: { database: Database; path: { workspaceAllId: AllId } }) => ({
  id: idIn(database, 'workspaces', path.workspaceAllId),
})
