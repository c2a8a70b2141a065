import type { Access } from '#contract/accesses'
import type { Workspace } from '#contract/lists'
import type { User } from '#contract/users'
import { findAccessOf, toAccess } from '../accesses/records'
import { invite } from '../accounts/invitations'
import { readAccount } from '../accounts/people'
import { readArchivedWorkspaces } from '../lists/archive'
import { readWorkspacesIn, workspaceOf } from '../lists/changing'
import { getRecord } from '../lists/records'
import { readWorkspacesWithLists } from '../lists/workspaces'
import { asMember, findRight, requireRight, workspaceTarget } from '../rights/rights'
import { defineRoutes } from '../routes'
import { openPrivateChat } from './private-chats'

export default defineRoutes({
  'GET users/me/workspacesWithLists': ({ database, caller }) => readWorkspacesWithLists(database, caller),
  'POST workspaces': ({ act, body }) => act('CREATE_WORKSPACE', {}, body),
  'POST users/me/chats': ({ act, body }) => act('ENSURE_PRIVATE_CHAT', {}, body),
  async 'POST users/me/chats/invite'(call) {
    let chat: Workspace | undefined
    await invite(call, { fullname: call.body.name, email: call.body.email }, async ({ id }) => {
      // Who knows the address knows the person.
      chat = await call.write(step => openPrivateChat({ ...call, ...step }, id))
      return undefined
    })
    return chat as Workspace
  },
  'GET workspaces/:workspaceAllId'(call) {
    const { id } = workspaceOf(call)
    requireRight(call, workspaceTarget(id), 'getWorkspace')
    return getRecord(call.database, 'workspaces', id)
  },
  'PUT workspaces/:workspaceAllId': call => call.act('UPDATE_WORKSPACE', workspaceOf(call), call.body),
  'PUT workspaces/:workspaceAllId/visibility': call =>
    call.act('UPDATE_WORKSPACE_VISIBILITY', workspaceOf(call), call.body),
  async 'PUT workspaces/:workspaceAllId/move'(call) {
    const { database, caller, user } = call
    await call.act('MOVE_WORKSPACE_TO_WORKSPACE', workspaceOf(call), call.body)
    return {
      user: readAccount(database, user.id) as User,
      workspaces: readWorkspacesWithLists(database, asMember(caller)),
    }
  },
  async 'PUT workspaces/:workspaceAllId/workspaces/sort'(call) {
    await call.act('REORDER_WORKSPACES_OF_WORKSPACE', workspaceOf(call), call.body)
    return readWorkspacesIn(call.database, workspaceOf(call).id).filter(({ id }) =>
      findRight(call, workspaceTarget(id)),
    )
  },
  async 'POST workspaces/:workspaceAllId/clone'(call) {
    const workspace = await call.act('CLONE_WORKSPACE', { id: workspaceOf(call).id }, call.body)
    const access = findAccessOf(call.database, workspaceTarget(workspace.id), call.user.id)
    return { workspace, access: toAccess(access as Access) }
  },
  'PUT workspaces/:workspaceAllId/owner': call =>
    call.act('TRANSFER_WORKSPACE_OWNERSHIP', workspaceOf(call), call.body),
  'PUT workspaces/:workspaceAllId/organization': call =>
    call.act('TRANSFER_WORKSPACE_TO_ORGANIZATION', workspaceOf(call), call.body),
  'PUT workspaces/:workspaceAllId/apps/:targetAppType/owner': call =>
    call.act('TRANSFER_WORKSPACE_APP_OWNERSHIP', workspaceOf(call), { targetAppType: String(call.path.targetAppType) }),
  'DELETE workspaces/:workspaceAllId/image': call => call.act('DELETE_WORKSPACE_IMAGE', workspaceOf(call), {}),
  'DELETE workspaces/:workspaceAllId/cover-image': call =>
    call.act('DELETE_WORKSPACE_COVER_IMAGE', workspaceOf(call), {}),

  'DELETE workspaces/:workspaceAllId': call => call.act('DEPRECATE_WORKSPACE', workspaceOf(call), call.query),
  'GET users/me/deprecated-workspaces': readArchivedWorkspaces,
  'PUT deprecated-workspaces/:workspaceAllId/restore': call =>
    call.act('RESTORE_WORKSPACE', workspaceOf(call), call.query),
})
