import type { Access, CreatedAccess } from '#contract/accesses'
import type { AllId, BodyOf } from '#contract/define'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { findKnown, invite } from '../accounts/invitations'
import { findRecords, getId } from '../lists/records'
import {
  type AccessTarget,
  listTarget,
  organizationTarget,
  type ReadContext,
  requireRight,
  workspaceTarget,
} from '../rights/rights'
import { type AnyCall, defineRoutes } from '../routes'
import { getAccount } from './persons'
import { readAccesses, readOwnAccesses, readRecipients, toRead } from './read'
import { findAccessOf, toAccess } from './records'
import { checkAdmission, requireSharing } from './sharing'

const inList = ({ database, path }: ReadContext & { path: { listAllId: AllId } }) =>
  listTarget(getId(database, 'lists', path.listAllId))
const inWorkspace = ({ database, path }: ReadContext & { path: { workspaceAllId: AllId } }) =>
  workspaceTarget(getId(database, 'workspaces', path.workspaceAllId))
const inOrganization = ({ path }: { path: { organizationId: AllId } }) =>
  organizationTarget(Number(path.organizationId))

function read(from: ReadContext, place: AccessTarget) {
  requireRight(from, place, toRead[place.resourceType])
  return readAccesses(from, place)
}

/** Answers with the one access that a request is about, once its action is done. */
async function change(
  { database }: ReadContext,
  { resourceType, resourceId }: AccessTarget,
  access: AllId,
  act: (placeId: number, uuid: string) => Promise<readonly Access[]>,
): Promise<CreatedAccess> {
  const uuid = String(access)
  await act(resourceId, uuid)
  const where = 'uuid = ? AND resourceType = ? AND resourceId = ?'
  const [found] = findRecords(database, 'accesses', where, uuid, resourceType, resourceId)
  if (!found) throw new TavrikError('NOT_FOUND')
  const changed = toAccess(found)
  return { access: changed, ...readRecipients(database, changed.deprecated_at ? [] : [changed]) }
}

async function inviteInto(
  call: AnyCall,
  place: AccessTarget,
  { name, email }: BodyOf<'POST lists/:listAllId/invites'>,
) {
  const { database, act } = call
  requireSharing(call, place)
  checkAdmission(database, place, findKnown(database, email))
  return invite(call, { fullname: name, email }, async person => {
    if (findAccessOf(database, place, person.id)) return place
    const access = { uuid: createUUID(), userUUID: person.uuid }
    if (place.resourceType === 'List') await act('CREATE_LIST_ACCESS', { listId: place.resourceId }, access)
    else await act('CREATE_WORKSPACE_ACCESS', { workspaceId: place.resourceId }, access)
    return place
  })
}

export default defineRoutes({
  'GET users/me/sync-accesses': readOwnAccesses,

  'GET lists/:listAllId/accesses': call => read(call, inList(call)),
  'POST lists/:listAllId/accesses': call =>
    change(call, inList(call), call.body.uuid, listId => call.act('CREATE_LIST_ACCESS', { listId }, call.body)),
  'PUT lists/:listAllId/accesses/:accessAllId': call =>
    change(call, inList(call), call.path.accessAllId, (listId, uuid) =>
      call.act('UPDATE_LIST_ACCESS', { listId }, { ...call.body, uuid }),
    ),
  'DELETE lists/:listAllId/accesses/:accessAllId': call =>
    change(call, inList(call), call.path.accessAllId, (listId, uuid) =>
      call.act('DELETE_LIST_ACCESS', { listId }, { uuid }),
    ),
  async 'PUT lists/:listAllId/users/:userId/replace'(call) {
    const place = inList(call)
    await call.act(
      'REPLACE_LIST_USER',
      { listId: place.resourceId },
      { ...call.body, userId: Number(call.path.userId) },
    )
    return readAccesses(call, place)
  },
  'PUT lists/:listAllId/publish': call => call.act('PUBLISH_LIST', { id: inList(call).resourceId }, call.body),
  'PUT lists/:listAllId/unpublish': call => call.act('UNPUBLISH_LIST', { id: inList(call).resourceId }, call.query),
  'GET lists/:listAllId/invites': call =>
    read(call, inList(call)).users.filter(({ registered_at, emailCount }) => !registered_at && emailCount),
  'POST lists/:listAllId/invites': call => inviteInto(call, inList(call), call.body),

  'GET workspaces/:workspaceAllId/accesses': call => read(call, inWorkspace(call)),
  'POST workspaces/:workspaceAllId/accesses': call =>
    change(call, inWorkspace(call), call.body.uuid, workspaceId =>
      call.act('CREATE_WORKSPACE_ACCESS', { workspaceId }, call.body),
    ),
  'PUT workspaces/:workspaceAllId/accesses/:accessAllId': call =>
    change(call, inWorkspace(call), call.path.accessAllId, (workspaceId, uuid) =>
      call.act('UPDATE_WORKSPACE_ACCESS', { workspaceId }, { ...call.body, uuid }),
    ),
  'DELETE workspaces/:workspaceAllId/accesses/:accessAllId': call =>
    change(call, inWorkspace(call), call.path.accessAllId, (workspaceId, uuid) =>
      call.act('DELETE_WORKSPACE_ACCESS', { workspaceId }, { uuid }),
    ),
  'DELETE workspaces/:workspaceAllId/users/:userAllId'(call) {
    const place = inWorkspace(call)
    const access = findAccessOf(call.database, place, getAccount(call.database, call.path.userAllId).id)
    return change(call, place, access?.uuid ?? '', (workspaceId, uuid) =>
      call.act('DELETE_WORKSPACE_ACCESS', { workspaceId }, { uuid }),
    )
  },
  'POST workspaces/:workspaceAllId/invites': call => inviteInto(call, inWorkspace(call), call.body),

  'GET organizations/:organizationId/accesses': call => read(call, inOrganization(call)),
  'POST organizations/:organizationId/accesses': call =>
    change(call, inOrganization(call), call.body.uuid, organizationId =>
      call.act('CREATE_ORGANIZATION_ACCESS', { organizationId }, call.body),
    ),
  'PUT organizations/:organizationId/accesses/:accessAllId': call =>
    change(call, inOrganization(call), call.path.accessAllId, (organizationId, uuid) =>
      call.act('UPDATE_ORGANIZATION_ACCESS', { organizationId }, { ...call.body, uuid }),
    ),
  'DELETE organizations/:organizationId/accesses/:accessAllId': call =>
    change(call, inOrganization(call), call.path.accessAllId, (organizationId, uuid) =>
      call.act('DELETE_ORGANIZATION_ACCESS', { organizationId }, { uuid }),
    ),
})
