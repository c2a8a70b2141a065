/*
 * Builds the cases for giving, changing and withdrawing access to a list or workspace, for
 * publishing a list and for inviting a user. Most of them go through `withPeople`, which first
 * adds two people on the server and then hands their records and ids to a small callback that
 * picks identifiers and payload. What a device holds is reduced to roles or a few plain fields, so
 * that the result can be compared between devices. Cases that need more on the server write a
 * `prepare` of their own.
 */
import type { Access } from '#contract/accesses'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { admins, defineCases } from './cases'
import type { Device } from './device'
import { entriesOn } from './entries.cases'
import type { ActionWorld } from './world'

/** Who has which role, and whether something is hidden from him. */
export const rolesIn = (accesses: readonly Access[] | undefined) =>
  accesses?.map(({ userId, groupId, roleId, elementRestrictions }) => [
    userId ?? null,
    groupId ?? null,
    roleId,
    elementRestrictions ?? null,
  ])

/** Kenji is a member of list and workspace; Amira is known from another workspace. */
async function addPeople(world: ActionWorld) {
  const { act, listId, workspaceId } = world
  const kenji = world.person('kenji').user
  const amira = world.person('amira').user
  // The uuids are made here and sent along, so that the update and delete cases can name these
  // very records later.
  const onList = createUUID()
  const onWorkspace = createUUID()
  await act('CREATE_LIST_ACCESS', { listId }, { uuid: onList, userUUID: kenji.uuid, roleId: 'listUser' })
  await act(
    'CREATE_WORKSPACE_ACCESS',
    { workspaceId },
    { uuid: onWorkspace, userUUID: kenji.uuid, roleId: 'workspaceUser' },
  )
  // Amira gets no access to the world's own list or workspace. The create cases can therefore add
  // her as somebody new, and what is looked at differs before and after.
  const other = await act('CREATE_WORKSPACE', {}, { name: 'Other' })
  await act('CREATE_WORKSPACE_ACCESS', { workspaceId: other.id }, { uuid: createUUID(), userUUID: amira.uuid })
  return {
    kenji,
    amira,
    onList,
    onWorkspace,
    list: { identifiers: { listId }, look: (device: Device) => rolesIn(device.get('ACCESSES_PER_LIST', { listId })) },
    workspace: {
      identifiers: { workspaceId },
      look: (device: Device) => rolesIn(device.get('ACCESSES_PER_WORKSPACE', { workspaceId })),
    },
  }
}
type People = Awaited<ReturnType<typeof addPeople>>

const usual = { allowed: admins, offline: 'shown', canBeUndone: false } as const
/**
 * The people are added anew whenever a case is prepared, and the callback runs after that, so
 * uuids made inside it are fresh each time as well.
 */
const withPeople = <Prepared>(prepare: (people: People, world: ActionWorld) => Prepared) => ({
  ...usual,
  prepare: async (world: ActionWorld) => prepare(await addPeople(world), world),
})

/**
 * The list itself is the resource here, so its id goes under `id` and not under `listId` as for
 * the accesses.
 */
const ofPublicList = ({ listId: id }: ActionWorld) => ({
  identifiers: { id },
  look: (device: Device) => [device.get('LIST', { id })?.isPublic, device.get('LIST', { id })?.publicAccess?.roleId],
})

export default defineCases({
  CREATE_LIST_ACCESS: withPeople(({ list, amira }) => ({
    ...list,
    payload: { uuid: createUUID(), userUUID: amira.uuid },
  })),
  UPDATE_LIST_ACCESS: withPeople(({ list, onList }, { field }) => ({
    ...list,
    payload: { uuid: onList, elementRestrictions: { mode: 'denyList', elementIds: [field('dueDate').id] } },
  })),
  DELETE_LIST_ACCESS: withPeople(({ list, onList }) => ({ ...list, payload: { uuid: onList } })),
  REPLACE_LIST_USER: {
    ...usual,
    offline: 'refused',
    async prepare(world) {
      const { list, kenji, amira } = await addPeople(world)
      const key = `${world.field('assignments').uuid}_persons` as const
      // Kenji is assigned to an entry beforehand, so that the replacement has to show in the
      // entries as well as in the accesses.
      await world.addEntry('Milk', toValue(key, [kenji.id]))
      return {
        ...list,
        payload: { userId: kenji.id, replacementUserId: amira.id },
        // Stands after the spread of `list` and so replaces its `look`, which is still called for
        // the first half.
        look: device => [list.look(device), entriesOn(device, world.listId).map(entry => entry[key])],
      }
    },
  },
  CREATE_WORKSPACE_ACCESS: withPeople(({ workspace, amira }) => ({
    ...workspace,
    payload: { uuid: createUUID(), userUUID: amira.uuid },
  })),
  UPDATE_WORKSPACE_ACCESS: withPeople(({ workspace, onWorkspace }) => ({
    ...workspace,
    payload: { uuid: onWorkspace, roleId: 'readOnlyWorkspaceUser' },
  })),
  DELETE_WORKSPACE_ACCESS: withPeople(({ workspace, onWorkspace }) => ({
    ...workspace,
    payload: { uuid: onWorkspace },
  })),
  PUBLISH_LIST: { ...usual, canBeUndone: true, prepare: world => ({ ...ofPublicList(world), payload: {} }) },
  UNPUBLISH_LIST: {
    ...usual,
    canBeUndone: true,
    async prepare(world) {
      // Without this there would be nothing to take back, and `look` would be the same before and
      // after.
      await world.act('PUBLISH_LIST', { id: world.listId }, { roleId: 'writeOnlyListUser' })
      return { ...ofPublicList(world), payload: {} }
    },
  },
  INVITE_USER: {
    ...usual,
    offline: 'refused',
    async prepare({ ask, list, runtime }) {
      const { id } = await ask(
        'POST lists/:listAllId/invites',
        { name: 'Imported', email: 'imported@example.org' },
        list,
      )
      // Leaves a user who has a name but no address, so the action invites somebody who already
      // exists under this id.
      runtime.database.prepare('DELETE FROM emails WHERE userId = ?').run(id)
      // The row was changed past the server's own code, so its time is set by hand: one
      // millisecond ahead, and thus later than what the invitation wrote just before.
      runtime.database
        .prepare('UPDATE users SET updated_at = ? WHERE id = ?')
        .run(new Date(Date.now() + 1).toISOString(), id)
      const look = (device: Device) => [device.get('USER', { id })?.fullname, device.get('USER', { id })?.emailCount]
      return { identifiers: { id }, payload: { name: 'Ines Park', email: 'ines@example.org' }, look }
    },
  },
})
