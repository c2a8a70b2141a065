/**
 * A list that comes from elsewhere arrives in steps, and others are answered in between. Until it is whole it is marked,
 * and nobody opens it. One that fails, or that a restart cuts short, leaves nothing.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { NewEntry } from '#contract/entries'
import type { List, Workspace } from '#contract/lists'
import { activityTypes } from '#shared/constants/data-model/activities'
import { dropAccesses } from '../accesses/accesses'
import type { ResourceChange } from '../action'
import { changeList, type ListChange } from '../lists/changing'
import { eraseList, eraseWorkspace } from '../lists/erase'
import { findRecord } from '../lists/records'
import { log } from '../log'
import { listTarget, workspaceTarget } from '../rights/rights'
import type { AnyCall } from '../routes'
import type { Act, Database, Runtime } from '../runtime'

type Call = Pick<AnyCall, 'runtime' | 'database' | 'caller' | 'act' | 'write'>

/** They are made in less than a tenth of a second. */
const entriesAtOnce = 500
/** In milliseconds. A request that came meanwhile needs a few turns until it is answered. */
const pause = 4

/** Lists that came well, and whatever somebody has put there meanwhile. */
const contentOfFolder = `SELECT 1 FROM workspaces WHERE parentWorkspaceId = ?1
  UNION ALL SELECT 1 FROM activities WHERE workspaceId = ?1 AND type = ${activityTypes.TYPE.COMMENT}
  ${['lists', 'fileHolds', 'workspaceViews', 'meetings'].map(table => `UNION ALL SELECT 1 FROM ${table} WHERE workspaceId = ?1`).join(' ')}`

/** One that was made for an import, once nothing of that is left in it. */
function removeEmptyFolder(database: Database, id: number, now: string): ResourceChange[] {
  const before = findRecord(database, 'workspaces', id)
  if (!before || database.prepare(contentOfFolder).get(id)) return []
  const accesses = dropAccesses({ database, now }, workspaceTarget(id))
  eraseWorkspace(database, id)
  return [...accesses, { resource: 'WORKSPACE', before }]
}

/** Those that were made for a copy. One that holds others of them goes after these. */
export const removeEmptyFolders = ({ database, writeAs }: Runtime, folders: readonly Workspace[]): Promise<null> =>
  writeAs({})(({ now }) => ({
    result: null,
    changes: [...folders].reverse().flatMap(({ id }) => removeEmptyFolder(database, id, now)),
  }))

export async function removeUnfinished(runtime: Runtime, list: List): Promise<void> {
  const id = list.id
  const { database, tell, writeAs } = runtime
  await writeAs({})(({ now }) => {
    const hasNewFolder = database.prepare('SELECT 1 FROM listOrigins WHERE listId = ? AND hasNewFolder').get(id)
    const accesses = dropAccesses({ database, now }, listTarget(id))
    eraseList(database, id)
    const folder = hasNewFolder ? removeEmptyFolder(database, list.workspaceId, now) : []
    return { result: null, changes: [...accesses, { resource: 'LIST', before: list }, ...folder] }
  })
  tell.viewers('WORKSPACE', { id: list.workspaceId }, { messagetype: 'sync', modelName: 'workspaces' })
}

/** `begin` makes the list, with `isBuilding`, and its fields. `fill` makes the rest, in writes of its own. */
export async function buildList(
  call: Call,
  begin: (step: { act: Act; now: string }) => ListChange<List>,
  fill: (list: List) => Promise<void>,
): Promise<List> {
  const list = await call.write(begin)
  try {
    await fill(list)
    return await call.write(({ now }) => changeList({ ...call, now }, list.id, { isBuilding: null }))
  } catch (error) {
    await removeUnfinished(call.runtime, list).catch(reason => log('An unfinished import could not be removed', reason))
    throw error
  }
}

export async function addEntries(
  { act }: Pick<Call, 'act'>,
  { id }: List,
  count: number,
  makeEntry: (place: number) => NewEntry,
): Promise<void> {
  for (let from = 0; from < count; from += entriesAtOnce) {
    const entries = Array.from({ length: Math.min(entriesAtOnce, count - from) }, (_, place) => makeEntry(from + place))
    await act('CREATE_LIST_ENTRIES_BULK', { listId: id }, { entries })
    await wait(pause)
  }
}
