import { pick } from 'es-toolkit'
import type { AllId } from '#contract/define'
import { type Organization, type OrganizationPermissions, organizationPermissions } from '#contract/organizations'
import { findApp } from '#shared/apps/apps'
import { TavrikError } from '#shared/errors/errors'
import type { Permission } from '#shared/people/roles'
import { getAccount, readPerson } from '../accesses/persons'
import { checkRole } from '../accesses/rules'
import { changeAccount } from '../accounts/change'
import { invite } from '../accounts/invitations'
import { keepApps } from '../accounts/people'
import type { ResourceChange } from '../action'
import { organizationTarget, requireRight, type WriteContext } from '../rights/rights'
import { type AnyCall, defineRoutes } from '../routes'
import {
  askForAccount,
  confirmInvite,
  createAccount,
  deleteAccount,
  handOverAccount,
  importAccounts,
} from './managed-accounts'
import { addMember, openManaged, removeMember } from './members'
import { changeOrganization, readOrganization, readOrganizations } from './organizations'
import { organizations } from './records'
import { readMembers, readResources, removeFromResources } from './resources'
import { checkSettings } from './settings'

type Call<Path = object> = AnyCall & { path: { organizationId: AllId } & Path }

const idOf = ({ path }: Call) => Number(path.organizationId)
/** The organization's id, for somebody who may do this there. */
function open(call: Call, permission: Permission): number {
  requireRight(call, organizationTarget(idOf(call)), permission)
  return idOf(call)
}

const write = (call: Call, change: (writing: WriteContext) => ResourceChange[]) =>
  call.write(({ now }) => ({ result: undefined, changes: change({ ...call, now }) }))
const update = (call: Call, getValues: (present: Organization) => Partial<Organization>) =>
  call.write(({ now }) =>
    changeOrganization({ ...call, now }, idOf(call), getValues(organizations.get(call.database, idOf(call)))),
  )

async function join(call: Call, userId: number, roleId: string | undefined) {
  await write(call, writing => addMember(writing, idOf(call), userId, { roleId }))
  return { user: readPerson(call.database, userId) }
}

async function setApp(call: Call<{ userId: AllId; appType: AllId }>, isInstalled: boolean): Promise<void> {
  const { database, path } = call
  const appType = String(path.appType)
  const { id, appInstances } = openManaged(
    call,
    idOf(call),
    Number(path.userId),
    isInstalled ? 'installAppsForOrganizationUsers' : 'uninstallAppsForOrganizationUsers',
  )
  if (!findApp(appType)) throw new TavrikError('NOT_FOUND')
  if (isInstalled && organizations.get(database, idOf(call)).settings.installableApps?.[appType] === false)
    throw new TavrikError('FORBIDDEN_BY_ORGANIZATION')
  const others = appInstances.map(instance => instance.appType).filter(each => each !== appType)
  await changeAccount(call, id, () => keepApps(database, id, isInstalled ? [...others, appType] : others))
}

export default defineRoutes({
  'GET users/me/organizations': readOrganizations,
  'GET organizations/:organizationId/details': call => readOrganization(call, open(call, 'getOrganizationDetails')),
  'GET organizations/:organizationId/resources': call => readResources(call, open(call, 'getOrganizationUsers')),
  'PUT organizations/:organizationId': call => call.act('UPDATE_ORGANIZATION', { id: idOf(call) }, call.body),
  'PUT organizations/:organizationId/settings'(call) {
    open(call, 'updateOrganization')
    const settings = checkSettings(call, call.body.settings)
    return update(call, present => ({ settings: { ...present.settings, ...settings } }))
  },
  'PUT organizations/:organizationId/permissions': call =>
    update(call, () => pick(call.body, Object.keys(organizationPermissions) as (keyof OrganizationPermissions)[])),
  'DELETE organizations/:organizationId/image': call => call.act('DELETE_ORGANIZATION_IMAGE', { id: idOf(call) }, {}),
  'DELETE organizations/:organizationId/cover-image': call =>
    call.act('DELETE_ORGANIZATION_COVER_IMAGE', { id: idOf(call) }, {}),

  'POST organizations/:organizationId/members'(call) {
    open(call, 'createOrganizationAccesses')
    return join(call, getAccount(call.database, call.body.userUUID).id, call.body.roleId)
  },
  async 'POST organizations/:organizationId/members/invites'(call) {
    const { name, email, roleId } = call.body
    const place = organizationTarget(open(call, 'createOrganizationAccesses'))
    // Before a mail goes out.
    if (roleId !== undefined) checkRole(place, roleId)
    const { id } = await invite(call, { fullname: name, email }, async person => {
      await join(call, person.id, roleId)
      return place
    })
    return { user: readPerson(call.database, id) }
  },
  'DELETE organizations/:organizationId/members/:userId'(call) {
    const id = open(call, 'deprecateOrganizationAccesses')
    return write(call, writing => removeMember(writing, id, getAccount(call.database, call.path.userId)))
  },
  'DELETE organizations/:organizationId/members/:userId/accesses'(call) {
    const id = open(call, 'removeUsersFromWorkspacesAndListsOfOrganization')
    return write(call, writing => removeFromResources(writing, id, Number(call.path.userId), call.query.appType))
  },

  'GET organizations/:organizationId/users': call => ({ users: readMembers(call, open(call, 'getOrganizationUsers')) }),
  'POST organizations/:organizationId/users': call => createAccount(call, idOf(call), call.body),
  'POST organizations/:organizationId/users/import': call => importAccounts(call, idOf(call), call.body.users),
  'PUT organizations/:organizationId/users/:userId': call =>
    call.act(
      'UPDATE_USER_IN_ORGANIZATION',
      { id: Number(call.path.userId) },
      { ...call.body, organizationId: idOf(call) },
    ),
  'DELETE organizations/:organizationId/users/:userId': call =>
    deleteAccount(call, idOf(call), Number(call.path.userId)),
  'PUT organizations/:organizationId/users/:userId/apps/:appType': call => setApp(call, true),
  'DELETE organizations/:organizationId/users/:userId/apps/:appType': call => setApp(call, false),
  'POST auth/organization-invite': call => confirmInvite(call, call.body),
  'POST organizations/:organizationId/acquisition': call => askForAccount(call, idOf(call), call.body.userUUID),
  'PUT organizations/:organizationId/acquisition': call => handOverAccount(call, idOf(call), call.body.hash),
})
