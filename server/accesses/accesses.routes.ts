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

const listOf = ({ database, path }: ReadContext & { path: { listAllId: AllId } }) =>
  getId(database, 'lists', path.listAllId)
const workspaceOf = ({ database, path }: ReadContext & { path: { workspaceAllId: AllId } }) =>
  getId(database, 'workspaces', path.workspaceAllId)
const uuidIn = ({ path }: { path: { accessAllId: AllId } }) => String(path.accessAllId)

function read(from: ReadContext, place: AccessTarget) {
  requireRight(from, place, toRead[place.resourceType])
  return readAccesses(from, place)
}

/** The one access that a request was about, once its action is done. */
async function answer(
  { database }: ReadContext,
  { resourceType, resourceId }: AccessTarget,
  uuid: string,
  acting: Promise<readonly Access[]>,
): Promise<CreatedAccess> {
  await acting
  const [found] = findRecords(
    database,
    'accesses',
    'uuid = ? AND resourceType = ? AND resourceId = ?',
    uuid,
    resourceType,
    resourceId,
  )
  if (!found) throw new TavrikError('NOT_FOUND')
  const access = toAccess(found)
  return { access, ...readRecipients(database, access.deprecated_at ? [] : [access]) }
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

  'GET lists/:listAllId/accesses': call => read(call, listTarget(listOf(call))),
  'POST lists/:listAllId/accesses'(call) {
    const listId = listOf(call)
    return answer(call, listTarget(listId), call.body.uuid, call.act('CREATE_LIST_ACCESS', { listId }, call.body))
  },
  'PUT lists/:listAllId/accesses/:accessAllId'(call) {
    const listId = listOf(call)
    const uuid = uuidIn(call)
    return answer(call, listTarget(listId), uuid, call.act('UPDATE_LIST_ACCESS', { listId }, { ...call.body, uuid }))
  },
  'DELETE lists/:listAllId/accesses/:accessAllId'(call) {
    const listId = listOf(call)
    const uuid = uuidIn(call)
    return answer(call, listTarget(listId), uuid, call.act('DELETE_LIST_ACCESS', { listId }, { uuid }))
  },
  async 'PUT lists/:listAllId/users/:userId/replace'(call) {
    const listId = listOf(call)
    await call.act('REPLACE_LIST_USER', { listId }, { ...call.body, userId: Number(call.path.userId) })
    return readAccesses(call, listTarget(listId))
  },
  'PUT lists/:listAllId/publish': call => call.act('PUBLISH_LIST', { id: listOf(call) }, call.body),
  'PUT lists/:listAllId/unpublish': call => call.act('UNPUBLISH_LIST', { id: listOf(call) }, call.query),
  'GET lists/:listAllId/invites': call =>
    read(call, listTarget(listOf(call))).users.filter(({ registered_at, emailCount }) => !registered_at && emailCount),
  'POST lists/:listAllId/invites': call => inviteInto(call, listTarget(listOf(call)), call.body),

  'GET workspaces/:workspaceAllId/accesses': call => read(call, workspaceTarget(workspaceOf(call))),
  'POST workspaces/:workspaceAllId/accesses'(call) {
    const workspaceId = workspaceOf(call)
    return answer(
      call,
      workspaceTarget(workspaceId),
      call.body.uuid,
      call.act('CREATE_WORKSPACE_ACCESS', { workspaceId }, call.body),
    )
  },
  'PUT workspaces/:workspaceAllId/accesses/:accessAllId'(call) {
    const workspaceId = workspaceOf(call)
    const uuid = uuidIn(call)
    return answer(
      call,
      workspaceTarget(workspaceId),
      uuid,
      call.act('UPDATE_WORKSPACE_ACCESS', { workspaceId }, { ...call.body, uuid }),
    )
  },
  'DELETE workspaces/:workspaceAllId/accesses/:accessAllId'(call) {
    const workspaceId = workspaceOf(call)
    const uuid = uuidIn(call)
    return answer(
      call,
      workspaceTarget(workspaceId),
      uuid,
      call.act('DELETE_WORKSPACE_ACCESS', { workspaceId }, { uuid }),
    )
  },
  'DELETE workspaces/:workspaceAllId/users/:userAllId'(call) {
    const workspaceId = workspaceOf(call)
    const place = workspaceTarget(workspaceId)
    const uuid = findAccessOf(call.database, place, getAccount(call.database, call.path.userAllId).id)?.uuid ?? ''
    return answer(call, place, uuid, call.act('DELETE_WORKSPACE_ACCESS', { workspaceId }, { uuid }))
  },
  'POST workspaces/:workspaceAllId/invites': call => inviteInto(call, workspaceTarget(workspaceOf(call)), call.body),

  'GET organizations/:organizationId/accesses': call =>
    read(call, organizationTarget(Number(call.path.organizationId))),
  'POST organizations/:organizationId/accesses'(call) {
    const organizationId = Number(call.path.organizationId)
    return answer(
      call,
      organizationTarget(organizationId),
      call.body.uuid,
      call.act('CREATE_ORGANIZATION_ACCESS', { organizationId }, call.body),
    )
  },
  'PUT organizations/:organizationId/accesses/:accessAllId'(call) {
    const organizationId = Number(call.path.organizationId)
    const uuid = uuidIn(call)
    return answer(
      call,
      organizationTarget(organizationId),
      uuid,
      call.act('UPDATE_ORGANIZATION_ACCESS', { organizationId }, { ...call.body, uuid }),
    )
  },
  'DELETE organizations/:organizationId/accesses/:accessAllId'(call) {
    const organizationId = Number(call.path.organizationId)
    const uuid = uuidIn(call)
    return answer(
      call,
      organizationTarget(organizationId),
      uuid,
      call.act('DELETE_ORGANIZATION_ACCESS', { organizationId }, { uuid }),
    )
  },
})
