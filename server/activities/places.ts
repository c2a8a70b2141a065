/** What is recorded when workspaces, lists, their fields and their members change. */
import type { Access } from '#contract/accesses'
import type { List, Stored } from '#contract/lists'
import { activityTypes } from '#shared/constants/data-model/activities'
import { readAccount } from '../accounts/people'
import type { ResourceChange } from '../action'
import { groups } from '../organizations/records'
import type { Database } from '../runtime'
import type { NewActivity } from './records'

const { TYPE, CREATED_IN } = activityTypes
type PlaceActivity = Pick<NewActivity, 'type' | 'changedData'>

/** `keys`: the values whose changes are told. */
function describeLife<T extends Stored>(
  before: T | undefined,
  after: T | undefined,
  keys: readonly (keyof T & string)[],
): PlaceActivity[] {
  if (!after) return [{ type: TYPE.DELETED_AT }]
  if (!before) return [{ type: TYPE.CREATED_AT }]
  if (Boolean(before.deprecated_at) !== Boolean(after.deprecated_at))
    return [{ type: after.deprecated_at ? TYPE.DEPRECATED_AT : TYPE.RESTORED_AT }]
  const changed = keys.filter(key => before[key] !== after[key])
  return changed.map(key => ({
    type: TYPE.UPDATED_AT,
    changedData: { [key]: { valueFrom: before[key], valueTo: after[key] } },
  }))
}

function describeList(before: List | undefined, after: List | undefined): NewActivity[] {
  const { id: listId, workspaceId, visibility, name: listName, resourceType: listType } = (after ?? before) as List
  const told = describeLife(before, after, ['name'])
  if (before && after && Boolean(before.isPublic) !== Boolean(after.isPublic))
    told.push({ type: after.isPublic ? TYPE.PUBLISHED_LIST : TYPE.UNPUBLISHED_LIST })
  // That a list is gone is told in its workspace, where that has known of it.
  const isGone = ({ type }: PlaceActivity) => type === TYPE.DELETED_AT || type === TYPE.DEPRECATED_AT
  return told.map(each => ({
    ...each,
    created_in: CREATED_IN.LIST,
    ...(isGone(each) && visibility === 1 ? { workspaceId, listName, listType } : { listId }),
  }))
}

const memberTypes = {
  List: {
    user: [TYPE.ADDED_USER_TO_LIST, TYPE.REMOVED_USER_FROM_LIST],
    group: [TYPE.ADDED_GROUP_TO_LIST, TYPE.REMOVED_GROUP_FROM_LIST],
  },
  Workspace: {
    user: [TYPE.ADDED_USER_TO_WORKSPACE, TYPE.REMOVED_USER_FROM_WORKSPACE],
    group: [TYPE.ADDED_GROUP_TO_WORKSPACE, TYPE.REMOVED_GROUP_FROM_WORKSPACE],
  },
} as const

export const isLive = (record: Stored | undefined) => record !== undefined && !record.deprecated_at

function nameGroup(database: Database, id: number) {
  const { name, isAllUsers } = groups.find(database, id) ?? {}
  return { id, name, isAllUsers }
}

function describeAccess(database: Database, before: Access | undefined, after: Access | undefined): NewActivity[] {
  const { resourceType, resourceId, userId, groupId } = (after ?? before) as Access
  if (
    isLive(before) === isLive(after) ||
    (resourceType !== 'List' && resourceType !== 'Workspace') ||
    !(userId || groupId)
  )
    return []
  const changedData = userId
    ? { user: { id: userId, fullname: readAccount(database, userId)?.fullname } }
    : { group: nameGroup(database, groupId as number) }
  const where =
    resourceType === 'List'
      ? { created_in: CREATED_IN.LIST, listId: resourceId }
      : { created_in: CREATED_IN.WORKSPACE, workspaceId: resourceId }
  return [{ ...where, type: memberTypes[resourceType][userId ? 'user' : 'group'][isLive(after) ? 0 : 1], changedData }]
}

export function describePlaceChange(database: Database, change: ResourceChange): NewActivity[] {
  if (change.resource === 'LIST') return describeList(change.before, change.after)
  if (change.resource === 'ACCESS')
    return describeAccess(database, change.before as Access | undefined, change.after as Access | undefined)
  if (change.resource === 'WORKSPACE' && change.after) {
    const workspaceId = change.after.id
    return describeLife(change.before, change.after, ['name']).map(each => ({
      ...each,
      created_in: CREATED_IN.WORKSPACE,
      workspaceId,
    }))
  }
  if (change.resource === 'LIST_ELEMENT' && change.after) {
    const { listId, id: elementId, name: elementName } = change.after
    const told = describeLife(change.before, change.after, ['name', 'elementcategory'])
    return told.map(each => ({ ...each, created_in: CREATED_IN.LIST_ELEMENT, listId, elementId, elementName }))
  }
  return []
}
