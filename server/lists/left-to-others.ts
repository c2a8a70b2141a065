/**
 * Whoever takes back that they archived or restored a list, a workspace or a field leaves to others what these have made
 * of it since. The history of the place knows who that was; automations have no `userId` there.
 */
import { type Based, baseOf } from '#contract/base'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { activityTypes } from '#shared/constants/data-model/activities'
import { noteLeftAlone } from '#shared/utils/left-alone'
import { describeValueChange } from '../activities/entry-values'
import { haveOthersChanged } from '../core/repeats'
import { heldLists } from '../entries/held-lists'
import type { ReadContext } from '../rights/rights'
import { readBranch } from './changing'
import { findRecords, getRecord } from './records'

type Undoing = ReadContext & { payload: Based }

const { TYPE, CREATED_IN } = activityTypes
const inList = 'listId = ?'
const inWorkspace = 'listId IS NULL AND workspaceId = ?'
const ofField = 'listId = ? AND elementId = ?'
const byOthers = 'userId IS NOT NULL AND userId IS NOT ?'

/** Since when the work of others counts. Undefined: the caller does not take anything back. */
function findBegin(
  { database, caller, payload }: Undoing,
  { created_at = '' }: { created_at?: string },
  /** What is told of the place itself. */
  where: string,
  ...ids: number[]
): string | undefined {
  if (!baseOf(payload).undoes) return undefined
  const own = `SELECT created_at FROM activities WHERE ${where} AND type = ${TYPE.RESTORED_AT} AND userId = ?
    ORDER BY updated_at DESC LIMIT 1`
  return String(database.prepare(own).get(...ids, caller.user?.id ?? 0)?.created_at ?? created_at)
}

function isToldOf({ database, caller }: ReadContext, since: string, where: string, ...ids: number[]): boolean {
  // The index knows when an activity was last changed, which is never before it was made.
  const work = `SELECT 1 FROM activities WHERE ${where} AND updated_at > ? AND created_at > ? AND ${byOthers} LIMIT 1`
  return database.prepare(work).get(...ids, since, since, caller.user?.id ?? null) !== undefined
}

/** No history tells of what these are set to. A private view is its owner's own matter. */
const setUpInList = `SELECT uuid FROM elements WHERE listId = ?1
  UNION ALL SELECT uuid FROM listViews WHERE listId = ?1 AND isPublic`
const setUpInWorkspace = 'SELECT uuid FROM workspaceViews WHERE workspaceId = ? AND isPublic'
const written = 'SELECT 1 FROM documentWriters WHERE workspaceId = ? AND written_at > ? AND userId <> ?'

/** What others have worked on stays, and whoever takes it back hears that. */
function isLeft(isWorkedOn: boolean, { name }: { name: string }): boolean {
  if (isWorkedOn) noteLeftAlone(name)
  return isWorkedOn
}

function areTouched(
  { database, caller }: ReadContext,
  since: string,
  { lists, workspaces = [] }: { lists: readonly { id: number }[]; workspaces?: readonly { id: number }[] },
): boolean {
  const from = { database, caller }
  const findSetUp = (query: string, { id }: { id: number }) =>
    database
      .prepare(query)
      .all(id)
      .map(({ uuid }) => String(uuid))
  return (
    lists.some(({ id }) => isToldOf(from, since, inList, id)) ||
    workspaces.some(
      ({ id }) =>
        isToldOf(from, since, inWorkspace, id) ||
        database.prepare(written).get(id, since, caller.user?.id ?? 0) !== undefined,
    ) ||
    haveOthersChanged(database, caller, {
      since,
      uuids: [
        ...lists.flatMap(list => findSetUp(setUpInList, list)),
        ...workspaces.flatMap(workspace => findSetUp(setUpInWorkspace, workspace)),
      ],
    })
  )
}

export function isListWorkedOn(call: Undoing, id: number): boolean {
  const list = getRecord(call.database, 'lists', id)
  const since = findBegin(call, list, `${inList} AND created_in = ${CREATED_IN.LIST}`, id)
  return since !== undefined && isLeft(areTouched(call, since, { lists: [list] }), list)
}

/** Or anything that lies in it. */
export function isWorkspaceWorkedOn(call: Undoing, id: number): boolean {
  const { database } = call
  const workspace = getRecord(database, 'workspaces', id)
  const since = findBegin(call, workspace, `${inWorkspace} AND created_in = ${CREATED_IN.WORKSPACE}`, id)
  if (since === undefined) return false
  const workspaces = readBranch(database, id)
  const lists = workspaces.flatMap(({ id }) => findRecords(database, 'lists', 'workspaceId = ?', id))
  return isLeft(areTouched(call, since, { lists, workspaces }), workspace)
}

/** Of a new entry the history doesn't name the fields that were filled in. */
export function isFieldWorkedOn(call: Undoing, field: ListElement): boolean {
  const { database, caller } = call
  const { id, listId, uuid } = field
  const since = findBegin(call, field, `${ofField} AND created_in = ${CREATED_IN.LIST_ELEMENT}`, listId, id)
  if (since === undefined) return false
  const isFilledByOther = (entry: ListEntry) =>
    (entry.created_at ?? '') > since &&
    entry.created_by &&
    entry.created_by !== caller.user?.id &&
    describeValueChange(field, {} as ListEntry, entry) !== undefined
  const isWorkedOn =
    isToldOf(call, since, ofField, listId, id) ||
    haveOthersChanged(database, caller, { since, uuids: [uuid] }) ||
    [...heldLists(database).open(listId).values()].some(isFilledByOther)
  return isLeft(isWorkedOn, field)
}

/** The time at which somebody else has archived it, which an undo leaves as it is. Else null: it comes back. */
export function findTimeLeft(
  { database, caller, payload }: Undoing,
  place: { name: string; deprecated_at?: string | null },
  /** That a list was archived may be told in its workspace. */
  { listId, workspaceId }: { listId?: number; workspaceId?: number },
): string | null {
  const { deprecated_at } = place
  if (!baseOf(payload).undoes || !deprecated_at) return null
  // No two writes have the same time.
  const archiving = `SELECT 1 FROM activities WHERE (${inList} OR ${inWorkspace}) AND updated_at >= ? AND created_at = ? AND ${byOthers} LIMIT 1`
  const byOther = database
    .prepare(archiving)
    .get(listId ?? null, workspaceId ?? null, deprecated_at, deprecated_at, caller.user?.id ?? null)
  return isLeft(byOther !== undefined, place) ? deprecated_at : null
}
