/** The one chat of two people. */
import type { Workspace } from '#contract/lists'
import { TavrikError } from '#shared/errors/errors'
import { getPrivateChatUsers } from '#shared/places/tree'
import { createUUID } from '#shared/utils/random'
import { giveAccess } from '../accesses/accesses'
import type { ActionCall } from '../action'
import type { ListChange } from '../lists/changing'
import { findRight, workspaceTarget } from '../rights/rights'
import { addWorkspace } from './add-workspace'
import { stampBranch } from './branch'
import { addTaskList, findPrivateChats, readChatUsers } from './chats'

type Call = Pick<ActionCall<'ENSURE_PRIVATE_CHAT'>, 'database' | 'caller' | 'user' | 'now' | 'act'>

const findChat = ({ database, user }: Call, otherId: number): Workspace | undefined =>
  findPrivateChats(database, user.id).findLast(each => getPrivateChatUsers(each).some(({ id }) => id === otherId))

export const hasPrivateChat = (call: Call, otherId: number): boolean => findChat(call, otherId) !== undefined

function addChat(call: Call, otherId: number): ListChange<Workspace> {
  const privateChatUsers = readChatUsers(call.database, [call.user.id, otherId])
  const name = privateChatUsers.map(({ fullname }) => fullname).join(', ')
  const added = addWorkspace(call, call.user.id, {
    uuid: createUUID(),
    name,
    resourceType: 'privateChat',
    parentWorkspaceId: null,
    visibility: 0,
    privateChatUsers,
  })
  added.changes.push({
    resource: 'ACCESS',
    after: giveAccess(call, workspaceTarget(added.result.id), otherId, 'workspaceAdmin'),
  })
  addTaskList(call, added.result)
  return added
}

/** Finds it, brings it back, or makes it. Whether the two may meet is decided by whoever calls. */
export function openPrivateChat(call: Call, otherId: number): ListChange<Workspace> {
  if (otherId === call.user.id) throw new TavrikError('NOT_ELIGIBLE', 'A private chat is one of two people')
  const chat = findChat(call, otherId)
  if (!chat) return addChat(call, otherId)
  // One of the two may have left it, or put it away.
  const place = workspaceTarget(chat.id)
  const isIn = findRight(call, place, { evenIfArchived: true })
  const { result, changes } = chat.deprecated_at ? stampBranch(call, chat.id, null) : { result: chat, changes: [] }
  return {
    result,
    changes: isIn
      ? changes
      : [...changes, { resource: 'ACCESS', after: giveAccess(call, place, call.user.id, 'workspaceAdmin') }],
  }
}
