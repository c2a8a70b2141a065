/*
 * Tells the suite how to try the actions on an organization, its groups and its accesses. One
 * set-up fills the owner's organization with members and groups and returns ready pairs of
 * identifiers and `look`, from which a case picks the one that shows its change. A wrapper runs
 * that set-up and adds the usual expectations, and cases that differ spread its result and
 * override them. Most looks read what the device holds, after making sure that the accesses were
 * loaded once.
 */
import type { Group } from '#contract/groups'
import type { Organization } from '#contract/organizations'
import { createUUID } from '#shared/utils/random'
import { rolesIn } from './accesses.cases'
import { admins, defineCases } from './cases'
import { aPicture } from './current-user.cases'
import type { Device } from './device'
import type { ActionRole, ActionWorld } from './world'

/**
 * Roles without an entry here get no membership from the set-up, so the suite tries them as people
 * outside the organization.
 */
const roleIds: { [Each in ActionRole]?: string } = {
  admin: 'organizationAdmin',
  member: 'organizationUser',
  readOnly: 'readOnlyOrganizationUser',
}

/** Mara's own. Kenji and the group Print are in the group Design; Amira and the group Sales are in none. */
async function openOrganization(world: ActionWorld) {
  // The order matters: the asker and the other members join first, then the groups are made, and
  // only then is Design filled, since that needs the ids of both.
  const { ask, act, asker } = world
  const organizationId = world.owner.user.organizationId as number
  const at = { organizationId }
  const roleId = roleIds[asker.role]
  if (roleId && asker.user)
    await ask('POST organizations/:organizationId/members', { userUUID: asker.user.uuid, roleId }, at)
  const kenji = world.person('kenji').user
  const amira = world.person('amira').user
  // Kept because the cases that update and delete an access must name this one.
  const accessUuid = createUUID()
  await act('CREATE_ORGANIZATION_ACCESS', at, { uuid: accessUuid, userId: kenji.id, roleId: 'organizationUser' })
  await ask('POST organizations/:organizationId/members', { userUUID: amira.uuid }, at)
  const add = (name: string) => act('CREATE_GROUP', at, { uuid: createUUID(), name })
  const design = await add('Design')
  const print = await add('Print')
  const sales = await add('Sales')
  // `id` is the group Design and `organizationId` its organization. Cases for another group
  // replace `id` alone.
  const identifiers = { id: design.id, organizationId }
  await act('ADD_GROUP_USER', identifiers, { userId: kenji.id })
  await act('ADD_GROUP_SUBGROUP', identifiers, { subgroupId: print.id })

  /** Asks the server the first time only: from then on the device has to be told. */
  const loadAccesses = async (device: Device) =>
    device.get('ACCESSES_PER_ORGANIZATION', at) ?? device.load('ACCESSES_PER_ORGANIZATION', 'load', at, undefined)
  // Wraps a look that only reads from the device, so that the accesses are there before `show`
  // runs.
  const lookAt = (show: (device: Device) => unknown) => async (device: Device) => {
    await loadAccesses(device)
    return show(device)
  }
  const showGroup = ({ name, description, userIds, subgroupIds }: Group) => [name, description, userIds, subgroupIds]
  const groups = lookAt(device => device.get('GROUPS', {})?.map(showGroup))
  return {
    kenji,
    amira,
    accessUuid,
    print,
    sales,
    organizationId,
    lookAt,
    groups: { identifiers: at, look: groups },
    group: { identifiers, look: groups },
    accesses: { identifiers: at, look: async (device: Device) => rolesIn(await loadAccesses(device)) },
    // Here the organization's id goes under `id`, not `organizationId` as for groups and accesses.
    itself: (show: (organization: Organization) => unknown) => ({
      identifiers: { id: organizationId },
      // The cast takes for granted that the device holds the organization. Without it, a `show`
      // that reads a field would throw.
      look: (device: Device) => show(device.get('ORGANIZATION', { id: organizationId }) as Organization),
    }),
  }
}
type OpenedOrganization = Awaited<ReturnType<typeof openOrganization>>

/**
 * Gives a case the opened organization and the world, and accepts a plain or a promised result.
 * The three expectations are defaults: a case that is shown offline spreads this and sets
 * `offline` afterwards.
 */
const inOrganization = <Prepared>(
  prepare: (opened: OpenedOrganization, world: ActionWorld) => Prepared | Promise<Prepared>,
) =>
  ({
    allowed: admins,
    offline: 'refused',
    canBeUndone: false,
    // Opens a new organization set-up for each call, so no test sees the changes of another.
    prepare: async (world: ActionWorld) => prepare(await openOrganization(world), world),
  }) as const

/**
 * The look tells only whether a picture is set, so an upload has to turn it from false to true.
 */
const uploading = (field: 'imageId' | 'coverImageId') =>
  inOrganization(async ({ itself }) => ({
    ...itself(organization => organization[field] !== null),
    payload: { file: await aPicture() },
  }))
/**
 * The reverse of `uploading`: a picture must be there beforehand, or the look would be false
 * before and after and the suite would find no change.
 */
const deleting = (field: 'imageId' | 'coverImageId', path: string) =>
  inOrganization(async ({ itself, organizationId }, { upload }) => {
    // Uploaded straight to its path and awaited before the case is returned, so the device opened
    // afterwards starts with the picture in place.
    await upload(`organizations/${organizationId}/${path}`, await aPicture())
    return { ...itself(organization => organization[field] !== null), payload: {} }
  })

export default defineCases({
  CREATE_GROUP: inOrganization(({ groups }) => ({ ...groups, payload: { uuid: createUUID(), name: 'Web' } })),
  UPDATE_GROUP: {
    ...inOrganization(async ({ group, organizationId }, { act, listId, ask }) => {
      // By this a device knows the group, and keeps it.
      const { groups } = await ask('GET organizations/:organizationId/accesses', { organizationId })
      // Shares the list with the group Design, which is looked up by name among the groups that
      // the server lists.
      await act(
        'CREATE_LIST_ACCESS',
        { listId },
        { uuid: createUUID(), groupUUID: groups.find(({ name }) => name === 'Design')?.uuid, roleId: 'listUser' },
      )
      // Replaces the shared look, which may have to load the accesses from the server. This one
      // reads only what the device holds, as it also runs while the connection is cut. A group
      // that is missing gives two undefined values instead of an error.
      const look = (device: Device) =>
        [device.get('GROUP', { id: group.identifiers.id })].map(held => [held?.name, held?.description])
      return { ...group, look, payload: { name: '', description: 'Draws' } }
    }),
    offline: 'shown',
  },
  DELETE_GROUP: inOrganization(({ group, print }) => ({
    ...group,
    identifiers: { ...group.identifiers, id: print.id },
    payload: {},
  })),
  ADD_GROUP_USER: inOrganization(({ group, amira }) => ({ ...group, payload: { userId: amira.id } })),
  REMOVE_GROUP_USER: inOrganization(({ group, kenji }) => ({ ...group, payload: { userId: kenji.id } })),
  ADD_GROUP_SUBGROUP: inOrganization(({ group, sales }) => ({ ...group, payload: { subgroupId: sales.id } })),
  REMOVE_GROUP_SUBGROUP: inOrganization(({ group, print }) => ({ ...group, payload: { subgroupId: print.id } })),

  CREATE_ORGANIZATION_ACCESS: inOrganization(({ accesses, amira }) => ({
    ...accesses,
    payload: { uuid: createUUID(), userId: amira.id, roleId: 'organizationEditor' },
  })),
  UPDATE_ORGANIZATION_ACCESS: inOrganization(({ accesses, accessUuid }) => ({
    ...accesses,
    payload: { uuid: accessUuid, roleId: 'organizationAdmin' },
  })),
  DELETE_ORGANIZATION_ACCESS: inOrganization(({ accesses, accessUuid }) => ({
    ...accesses,
    payload: { uuid: accessUuid },
  })),

  UPDATE_ORGANIZATION: {
    ...inOrganization(({ itself }) => ({ ...itself(({ name }) => name), payload: { name: 'Studio ' } })),
    offline: 'shown',
  },
  UPLOAD_ORGANIZATION_IMAGE: uploading('imageId'),
  UPLOAD_ORGANIZATION_COVER_IMAGE: uploading('coverImageId'),
  DELETE_ORGANIZATION_IMAGE: deleting('imageId', 'image'),
  DELETE_ORGANIZATION_COVER_IMAGE: deleting('coverImageId', 'cover-image'),

  UPDATE_USER_IN_ORGANIZATION: inOrganization(async ({ organizationId, lookAt }, { ask }) => {
    // Makes a new user within the organization, whose id the action then takes as its identifier.
    const { id } = await ask(
      'POST organizations/:organizationId/users',
      { name: 'Ines Park', email: 'ines@example.org' },
      { organizationId },
    )
    // The organization goes into the payload here, while the identifiers name the user alone.
    return {
      identifiers: { id },
      payload: { organizationId, fullname: 'Ines Holm' },
      look: lookAt(device => device.get('USER', { id })?.fullname),
    }
  }),
})
