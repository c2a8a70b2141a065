import type { Workspace } from '#contract/lists'
import { placeFields } from '#contract/place-values'
import { TavrikError } from '#shared/errors/errors'
import { isWorkspaceChat, isWorkspaceNotebook, isWorkspacePrivateChat } from '#shared/lists/resource-types'
import { givenValues } from '#shared/places/fields'
import { createUUID } from '#shared/utils/random'
import { defineAction } from '../../action'
import { addNotebookLists } from '../../notebooks/notebook-lists'
import { addWorkspace } from '../add-workspace'
import { addTaskList } from '../chats'

export default defineAction('CREATE_WORKSPACE', ({ payload, ...call }) => {
  const {
    uuid = createUUID(),
    resourceType = 'folder',
    parentWorkspaceId = null,
    organizationId,
    visibility = 1,
  } = payload
  if (isWorkspacePrivateChat({ resourceType }))
    throw new TavrikError('NOT_ELIGIBLE', 'A private chat is begun with the other person')
  const ownerAppType = payload.ownerAppType as Workspace['ownerAppType']
  const added = addWorkspace(call, call.user.id, {
    ...givenValues(placeFields, payload),
    uuid,
    resourceType,
    parentWorkspaceId,
    organizationId,
    visibility,
    ownerAppType,
  })
  if (isWorkspaceChat(added.result)) addTaskList(call, added.result)
  if (isWorkspaceNotebook(added.result)) addNotebookLists(call, added.result)
  return added
})
