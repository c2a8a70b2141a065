/** A public list has an access for everybody, and says so in its own record. */
import { type Access, usualPublicRoleId } from '#contract/accesses'
import type { Based } from '#contract/base'
import type { List } from '#contract/lists'
import { neededRights } from '#contract/rights'
import { isLeftToOthers } from '#shared/utils/merge'
import type { ResourceChange } from '../action'
import { findForms, mayOnlyWrite } from '../forms/asked'
import { changeRecord, findRecords, getRecord } from '../lists/records'
import { listTarget, requireRight, type WriteContext } from '../rights/rights'
import type { Database } from '../runtime'
import { addAccess, changeAccess, endAccess } from './accesses'
import { checkRole } from './rules'

/** Also one that was taken back: a list that is published again hides what it hid before. */
const findPublic = (database: Database, listId: number) =>
  findRecords(database, 'accesses', "resourceType = 'List' AND resourceId = ? AND provider = 'public'", listId)[0]

export function notePublicAccess({ database, now }: WriteContext, listId: number): ResourceChange {
  const access = findPublic(database, listId)
  const publicAccess =
    access && !access.deprecated_at ? ({ uuid: access.uuid, provider: 'public', roleId: access.roleId } as const) : null
  const before = getRecord(database, 'lists', listId)
  return {
    resource: 'LIST',
    before,
    after: changeRecord(database, 'lists', listId, { isPublic: publicAccess !== null, publicAccess, updated_at: now }),
  }
}

function answer(
  writing: WriteContext,
  listId: number,
  changes: ResourceChange[],
): { result: List; changes: ResourceChange[] } {
  const ofList = notePublicAccess(writing, listId)
  return { result: ofList.after as List, changes: [...changes, ofList] }
}

/** Whoever takes back that they opened or closed the list leaves it as somebody else has set it since. */
const isSetByOthers = (access: Access | undefined, change: Based) =>
  isLeftToOthers({ roleId: access && !access.deprecated_at ? access.roleId : null }, change)

export function publish(writing: WriteContext, listId: number, change: { roleId?: string | undefined } & Based) {
  const place = listTarget(listId)
  requireRight(writing, place, neededRights.PUBLISH_LIST)
  const roleId = change.roleId || usualPublicRoleId
  checkRole(place, roleId, { isByLink: true })
  const before = findPublic(writing.database, listId)
  if (isSetByOthers(before, change)) return answer(writing, listId, [])
  const opened: ResourceChange = before
    ? changeAccess(writing, before, { roleId, deprecated_at: null })
    : { resource: 'ACCESS', after: addAccess(writing, place, { provider: 'public', roleId }) }
  return answer(writing, listId, [opened])
}

export function unpublish(writing: WriteContext, listId: number, change: Based) {
  requireRight(writing, listTarget(listId), neededRights.UNPUBLISH_LIST)
  const access = findPublic(writing.database, listId)
  const isOpen = access && !access.deprecated_at && !isSetByOthers(access, change)
  return answer(writing, listId, isOpen ? [endAccess(writing, access)] : [])
}

/** Without a form strangers who may only write have nothing to do there. */
export function closeWithoutForms(writing: WriteContext, listId: number): ResourceChange[] {
  const access = findPublic(writing.database, listId)
  if (!access || access.deprecated_at || !mayOnlyWrite(access.roleId) || findForms(writing.database, listId).length)
    return []
  return [endAccess(writing, access), notePublicAccess(writing, listId)]
}

/** For the form with which it was closed at that moment. */
export function openAgain(writing: WriteContext, listId: number, closed_at: string): ResourceChange[] {
  const access = findPublic(writing.database, listId)
  if (!access || access.deprecated_at !== closed_at || !mayOnlyWrite(access.roleId)) return []
  return [changeAccess(writing, access, { deprecated_at: null }), notePublicAccess(writing, listId)]
}
