import { type List, listFields } from '#contract/lists'
import { givenValues } from '#shared/places/fields'
import { createUUID } from '#shared/utils/random'
import { defineAction } from '../../action'
import { addElement, changeElement } from '../../elements/elements'
import { addList } from '../add-list'
import { firstElements } from '../first-elements'

export default defineAction('CREATE_LIST', ({ user, payload, ...call }) => {
  const { uuid = createUUID(), workspaceId, resourceType = 'database', visibility = 1 } = payload
  const ownerAppType = payload.ownerAppType as List['ownerAppType']
  const { result, changes } = addList(call, user.id, {
    ...givenValues(listFields, payload),
    uuid,
    workspaceId,
    resourceType,
    visibility,
    ownerAppType,
  })
  const elements = firstElements(resourceType, user.settings?.language).map(element => {
    const added = addElement(call, result.id as number, createUUID(), element)
    const todo = added.elementData?.predefinedCategories?.find(({ resourceRole }) => resourceRole === 'todo')
    return todo ? changeElement(call, added, { businessData: { ...added.businessData, categories: [todo.id] } }) : added
  })
  return { result, changes: [...changes, ...elements.map(after => ({ resource: 'LIST_ELEMENT' as const, after }))] }
})
