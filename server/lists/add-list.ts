import type { List } from '#contract/lists'
import { sortOrderBehind } from '#shared/places/order'
import { giveOwnerAccess } from '../accesses/accesses'
import { type Changed, readListsIn } from './changing'
import { addRecord } from './records'
import { listPlace, requireRight, type Writing, workspacePlace } from './rights'

type NewList = Omit<List, 'id' | 'shortId' | 'sortOrder'>

/** The last of its workspace, without fields yet. Whoever makes it owns it. */
export function addList(writing: Writing, userId: number, values: NewList): Changed<List> {
  const { database, now } = writing
  requireRight(writing, workspacePlace(values.workspaceId), 'createListsInWorkspace')
  const sortOrder = sortOrderBehind(readListsIn(database, values.workspaceId))
  const list = addRecord(database, 'lists', { settings: {}, ...values, sortOrder, created_by: userId, created_at: now, updated_at: now })
  const access = giveOwnerAccess(writing, listPlace(list.id as number), userId)
  return {
    result: list,
    changes: [
      { resource: 'LIST', after: list },
      { resource: 'ACCESS', after: access },
    ],
  }
}
