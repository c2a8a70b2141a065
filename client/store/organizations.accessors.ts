/*
 * Builds the accessors for organizations, their accesses and their groups. A group's role is not
 * part of the group but comes from the organization's accesses, so loadGroups joins the two, and
 * loading or watching groups here goes through it. Groups and users themselves come from the
 * people accessors, made from the same blocks. Changes are sent as actions and don't touch the
 * loaded lists here.
 */
import { debounce, sortBy } from 'es-toolkit'
import type { Stop } from '#client/core'
import type { IdentifiersFor, PayloadOf } from '#contract/define'
import type { Group } from '#contract/groups'
import { TavrikError } from '#shared/errors/errors'
import { findRole } from '#shared/people/roles'
import { createUUID } from '#shared/utils/random'
import { accessesIn } from './accesses.accessors'
import type { Blocks } from './building-blocks'
import makePeopleAccessors from './people.accessors'

/** With its role in the organization. */
export type GroupWithRole = Group & { roleId: string }
type OfOrganization = IdentifiersFor<'ACCESSES_PER_ORGANIZATION'>

function makeOrganizationAccessors(blocks: Blocks) {
  const { makeLoader, makeLoaders, makeSubscribe, makeActionBuilder, makeCommands } = blocks
  const { users, groups } = makePeopleAccessors(blocks)
  // For the deletions, which need no payload from the caller: the identifiers already say what is
  // meant.
  const nothing = () => ({})

  function organizationAccesses({ organizationId }: OfOrganization) {
    const identifiers = { organizationId }
    return {
      load: makeLoader('load', 'ACCESSES_PER_ORGANIZATION', identifiers, 'long'),
      subscribe: makeSubscribe({ resource: 'ACCESSES_PER_ORGANIZATION', identifiers, transform: accessesIn }),
      create: makeActionBuilder(identifiers, 'CREATE_ORGANIZATION_ACCESS'),
      update: makeActionBuilder(identifiers, 'UPDATE_ORGANIZATION_ACCESS'),
      delete: makeActionBuilder(identifiers, 'DELETE_ORGANIZATION_ACCESS'),
    }
  }

  /** The strongest role first, then by name. */
  async function loadGroups(organization: OfOrganization): Promise<GroupWithRole[]> {
    // The accesses have to come first, as they tell which groups to ask for.
    const accesses = await organizationAccesses(organization).load()
    // Accesses without a group are skipped: one for group 7 and one without a groupId leave a
    // single entry, 7 with its role. If a group occurs twice, the later role wins.
    const roleIds = new Map(accesses.flatMap(({ groupId, roleId }) => (groupId ? [[groupId, roleId] as const] : [])))
    // Without any group the second request is spared.
    const found = roleIds.size ? await groups().loadByIds([...roleIds.keys()]) : []
    // The cast holds because loadByIds returns only groups whose id was asked for, and those ids
    // are the keys of this map.
    const withRoles = found.map(group => ({ ...group, roleId: roleIds.get(group.id) as string }))
    return sortBy(withRoles, [({ roleId }) => findRole(roleId)?.sortOrder, ({ name }) => name.toLowerCase()])
  }

  return {
    ...makeCommands(
      'syncOrganizations',
      'getOrganizationUsers',
      'createOrganizationUser',
      'deleteOrganizationUser',
      'confirmOrganizationInvite',
      'confirmOrganizationAcquisition',
      'resendInvitationEmail',
    ),
    organizationAccesses,

    /** Those that the person belongs to or works in. */
    organizations: () => ({
      load: makeLoader('load', 'ORGANIZATIONS_CONTAINER', {}, 'short'),
      subscribe: makeSubscribe({ resource: 'ORGANIZATIONS_CONTAINER', identifiers: {}, transform: () => undefined }),
    }),
    organization: ({ id }: IdentifiersFor<'ORGANIZATION'>) => ({
      ...makeLoaders('ORGANIZATION', { id }, ['loadResources', 'loadDetails']),
      update: makeActionBuilder({ id }, 'UPDATE_ORGANIZATION'),
      uploadImage: makeActionBuilder({ id }, 'UPLOAD_ORGANIZATION_IMAGE'),
      deleteImage: makeActionBuilder({ id }, 'DELETE_ORGANIZATION_IMAGE', nothing),
      uploadCoverImage: makeActionBuilder({ id }, 'UPLOAD_ORGANIZATION_COVER_IMAGE'),
      deleteCoverImage: makeActionBuilder({ id }, 'DELETE_ORGANIZATION_COVER_IMAGE', nothing),
    }),

    organizationGroups: ({ organizationId }: OfOrganization) => ({
      load: () => loadGroups({ organizationId }),
      // The spread comes after the new uuid, so one that the caller brings along replaces it.
      createGroup: (group: Omit<PayloadOf<'CREATE_GROUP'>, 'uuid'> & { uuid?: string }) =>
        makeActionBuilder({ organizationId }, 'CREATE_GROUP')({ uuid: createUUID(), ...group }),
      subscribe(callback: (groups: GroupWithRole[]) => void): Stop {
        // Ends both kinds of unfinished work: a reload still waiting in the debounce, which takes
        // the controller as its options and reads `signal` from it, and a load already under way,
        // whose result `tell` then drops.
        const ended = new AbortController()
        const tell = (loaded: GroupWithRole[]) => ended.signal.aborted || callback(loaded)
        // Changes that arrive together lead to one load: a new group and its access, told in the
        // same tick, call this twice but load once. A load that fails is only logged, so the
        // callback isn't called and the subscription goes on.
        const reload = debounce(
          () => loadGroups({ organizationId }).then(tell, error => console.error('Groups could not be loaded', error)),
          0,
          ended,
        )
        // Both are needed: a new name comes with the groups, a new role with the accesses. What
        // they report is ignored, since the joined list is loaded afresh.
        const stops = [groups().subscribe(reload), organizationAccesses({ organizationId }).subscribe(reload)]
        return () => {
          ended.abort()
          for (const stop of stops) stop()
        }
      },
    }),
    organizationGroup({ id, organizationId }: { id: number; organizationId: number }) {
      const identifiers = { id, organizationId }
      async function load(): Promise<GroupWithRole> {
        // Goes through the whole list because the role is known only there. A group that exists
        // but has no access in this organization is therefore NOT_FOUND, too.
        const group = (await loadGroups({ organizationId })).find(each => each.id === id)
        if (!group) throw new TavrikError('NOT_FOUND')
        return group
      }
      return {
        load,
        // The ids of the members are in the group, so it is loaded first; if it isn't found, this
        // rejects as well. The subgroups work the same way.
        loadUsers: async () => users().loadByIds((await load()).userIds),
        loadSubgroups: async () => groups().loadByIds((await load()).subgroupIds),
        update: makeActionBuilder(identifiers, 'UPDATE_GROUP'),
        delete: makeActionBuilder(identifiers, 'DELETE_GROUP', nothing),
        addUser: makeActionBuilder(identifiers, 'ADD_GROUP_USER'),
        removeUser: makeActionBuilder(identifiers, 'REMOVE_GROUP_USER'),
        addSubgroup: makeActionBuilder(identifiers, 'ADD_GROUP_SUBGROUP'),
        removeSubgroup: makeActionBuilder(identifiers, 'REMOVE_GROUP_SUBGROUP'),
      }
    },
  }
}
export default makeOrganizationAccessors

declare module '#client/store' {
  interface AccessorAreas {
    organizations: ReturnType<typeof makeOrganizationAccessors>
  }
}
