import type { List } from '#contract/lists'
import { neededRights } from '#contract/rights'
import { sortOrderBehind } from '#shared/places/order'
import { giveOwnerAccess } from '../accesses/accesses'
import { listTarget, requireRight, type WriteContext, workspaceTarget } from '../rights/rights'
import { type ListChange, readListsIn } from './changing'
import { addRecord } from './records'

type NewList = Omit<List, 'id' | 'shortId' | 'sortOrder'>

/** The last of its workspace, without fields yet. Whoever makes it owns it. */
export function addList(writing: WriteContext, userId: number, values: NewList): ListChange<List> {
  const { database, now } = writing
  requireRight(writing, workspaceTarget(values.workspaceId), neededRights.CREATE_LIST)
  const sortOrder = sortOrderBehind(readListsIn(database, values.workspaceId))
  const list = addRecord(database, 'lists', {
    settings: {},
    ...values,
    sortOrder,
    created_by: userId,
    created_at: now,
    updated_at: now,
  })
  const access = giveOwnerAccess(writing, listTarget(list.id), userId)
  return {
    result: list,
    changes: [
      { resource: 'LIST', after: list },
      { resource: 'ACCESS', after: access },
    ],
  }
}
