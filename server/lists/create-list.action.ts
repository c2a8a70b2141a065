import { createUUID } from '#shared/random'
import { giveOwnerAccess } from '../accesses/accesses'
import { defineAction } from '../action'
import { addElement, changeElement } from '../elements/elements'
import { firstElements } from './first-elements'
import { givenValues } from './given-values'
import { addRecord, findRecords } from './records'
import { listPlace, requireRight, workspacePlace } from './rights'

export default defineAction('CREATE_LIST', ({ database, caller, user, now, payload }) => {
  const { workspaceId, resourceType = 'database' } = payload
  const writing = { database, caller, now }
  requireRight(writing, workspacePlace(workspaceId), 'createListsInWorkspace')
  const others = findRecords(database, 'lists', 'workspaceId = ?', workspaceId)
  const list = addRecord(database, 'lists', {
    settings: {},
    ...givenValues(payload),
    uuid: payload.uuid ?? createUUID(),
    name: payload.name.trim(),
    workspaceId,
    resourceType,
    visibility: payload.visibility ?? 1,
    sortOrder: Math.floor(Math.max(0, ...others.map(({ sortOrder }) => sortOrder))) + 1,
    created_by: user.id,
    created_at: now,
    updated_at: now,
  })
  const listId = list.id as number
  const access = giveOwnerAccess(writing, listPlace(listId), user.id)
  const elements = firstElements(resourceType, user.settings?.language).map(element => {
    const added = addElement(writing, listId, createUUID(), element)
    const todo = added.elementData?.predefinedCategories?.find(({ resourceRole }) => resourceRole === 'todo')
    return todo ? changeElement(writing, added, { businessData: { ...added.businessData, categories: [todo.id] } }) : added
  })
  return {
    result: list,
    changes: [
      { resource: 'LIST', after: list },
      { resource: 'ACCESS', after: access },
      ...elements.map(after => ({ resource: 'LIST_ELEMENT' as const, after })),
    ],
  }
})
