import type { Workspace } from '#contract/lists'
import { inOrder } from '#shared/places/order'
import { createUUID } from '#shared/utils/random'
import { admins, type Case, defineCases, listMembers, members, owner } from './cases'
import { aPicture } from './current-user.cases'
import type { Device } from './device'
import { addColleague, tree } from './lists.cases'
import type { ActionWorld } from './world'

const addWorkspace = async ({ act, workspaceId }: ActionWorld, name: string, values: object = {}) =>
  (await act('CREATE_WORKSPACE', {}, { name, parentWorkspaceId: workspaceId, ...values })).id
const ofWorkspace = (id: number, show: (workspace: Workspace) => unknown) => ({
  identifiers: { id },
  look(device: Device) {
    const workspace = device.get('WORKSPACE', { id })
    return workspace && show(workspace)
  },
})
/** A move that is taken back brings back the order, but not the numbers. */
function order(device: Device) {
  const all = inOrder(device.get('WORKSPACES_WITH_LISTS', {}) ?? [])
  return Object.fromEntries(
    all.map(({ id, name }) => [name, all.filter(each => each.parentWorkspaceId === id).map(each => each.name)]),
  )
}
const atOnce = { allowed: admins, offline: 'shown', canBeUndone: false } as const
const onServer = { allowed: admins, offline: 'refused', canBeUndone: false } as const

/** Two levels below the workspace, with a list at the bottom. */
async function addBranch(world: ActionWorld): Promise<void> {
  const workspaceId = await addWorkspace(world, 'Innermost', { parentWorkspaceId: await addWorkspace(world, 'Inner') })
  await world.act('CREATE_LIST', {}, { workspaceId, name: 'Notes' })
}

const uploading = (
  key: 'imageId' | 'coverImageId',
): Case<'UPLOAD_WORKSPACE_IMAGE' | 'UPLOAD_WORKSPACE_COVER_IMAGE'> => ({
  ...onServer,
  prepare: async ({ workspaceId }) => ({
    ...ofWorkspace(workspaceId, each => each[key] !== null),
    payload: { file: await aPicture() },
  }),
})
const deleting = (
  key: 'imageId' | 'coverImageId',
  path: string,
): Case<'DELETE_WORKSPACE_IMAGE' | 'DELETE_WORKSPACE_COVER_IMAGE'> => ({
  ...atOnce,
  async prepare({ workspaceId, upload }) {
    await upload(`workspaces/${workspaceId}/${path}`, await aPicture())
    return { ...ofWorkspace(workspaceId, each => each[key] !== null), payload: {} }
  },
})

export default defineCases({
  CREATE_WORKSPACE: {
    ...onServer,
    prepare: ({ workspaceId }) => ({
      identifiers: {},
      payload: { name: 'Kitchen', resourceType: 'groupChat', parentWorkspaceId: workspaceId },
      look: tree,
    }),
  },
  ENSURE_PRIVATE_CHAT: {
    ...onServer,
    allowed: [...listMembers, 'commentOnly', 'readOnly'],
    prepare: async world => ({
      identifiers: {},
      payload: { targetUserId: (await addColleague(world)).id },
      look: tree,
    }),
  },
  UPDATE_WORKSPACE: {
    ...atOnce,
    canBeUndone: true,
    prepare: ({ workspaceId }) => ({
      ...ofWorkspace(workspaceId, ({ name, iconClassNames, settings }) => [
        name,
        iconClassNames,
        settings?.showViewSelection ?? null,
      ]),
      payload: { name: 'Crew', iconClassNames: 'ti ti-star', settings: { showViewSelection: true } },
    }),
  },
  UPDATE_WORKSPACE_VISIBILITY: {
    ...atOnce,
    canBeUndone: true,
    prepare: ({ workspaceId }) => ({
      ...ofWorkspace(workspaceId, each => each.visibility),
      payload: { visibility: 0 },
    }),
  },
  MOVE_WORKSPACE_TO_WORKSPACE: {
    ...atOnce,
    canBeUndone: true,
    async prepare(world) {
      const parentWorkspaceId = await addWorkspace(world, 'Target')
      const id = await addWorkspace(world, 'Moved')
      await addWorkspace(world, 'There before', { parentWorkspaceId })
      return { identifiers: { id }, payload: { parentWorkspaceId }, look: order }
    },
  },
  REORDER_WORKSPACES_OF_WORKSPACE: {
    ...atOnce,
    canBeUndone: true,
    async prepare(world) {
      const [toSortId, beforeAnchorId] = [
        await addWorkspace(world, 'One'),
        await addWorkspace(world, 'Two'),
        await addWorkspace(world, 'Three'),
      ]
      return { identifiers: { id: world.workspaceId }, payload: { toSortId, beforeAnchorId }, look: order }
    },
  },
  DEPRECATE_WORKSPACE: {
    ...onServer,
    allowed: owner,
    canBeUndone: true,
    async prepare(world) {
      await addBranch(world)
      return { identifiers: { id: world.workspaceId }, payload: {}, look: tree }
    },
  },
  RESTORE_WORKSPACE: {
    ...onServer,
    allowed: owner,
    canBeUndone: true,
    async prepare(world) {
      await addBranch(world)
      await world.act('DEPRECATE_WORKSPACE', { id: world.workspaceId }, {})
      return { identifiers: { id: world.workspaceId }, payload: {}, look: tree }
    },
  },
  CLONE_WORKSPACE: {
    ...onServer,
    allowed: [...members, 'commentOnly', 'readOnly'],
    prepare: ({ workspaceId }) => ({ identifiers: { id: workspaceId }, payload: { name: 'Copy' }, look: tree }),
  },
  TRANSFER_WORKSPACE_OWNERSHIP: {
    ...onServer,
    allowed: owner,
    async prepare(world) {
      const { id: userId } = await addColleague(world)
      return { ...ofWorkspace(world.workspaceId, each => each.created_by === userId), payload: { userId } }
    },
  },
  TRANSFER_WORKSPACE_TO_ORGANIZATION: {
    ...onServer,
    allowed: owner,
    async prepare(world) {
      const { user } = world.person('amira')
      const organizationId = user.organizationId as number
      for (const userId of new Set([world.owner, world.asker].flatMap(each => each.user?.id ?? []))) {
        await world.runtime.actAs({ user })(
          'CREATE_ORGANIZATION_ACCESS',
          { organizationId },
          { uuid: createUUID(), userId, roleId: 'organizationUser' },
        )
      }
      return {
        ...ofWorkspace(await addWorkspace(world, 'Inner'), each => [each.organizationId, each.parentWorkspaceId]),
        payload: { organizationId },
      }
    },
  },
  TRANSFER_WORKSPACE_APP_OWNERSHIP: {
    ...onServer,
    prepare: async world => ({
      ...ofWorkspace(await addWorkspace(world, 'To do', { ownerAppType: 'todos' }), each => each.ownerAppType),
      payload: { targetAppType: 'base' },
    }),
  },
  UPLOAD_WORKSPACE_IMAGE: uploading('imageId'),
  UPLOAD_WORKSPACE_COVER_IMAGE: uploading('coverImageId'),
  DELETE_WORKSPACE_IMAGE: deleting('imageId', 'image'),
  DELETE_WORKSPACE_COVER_IMAGE: deleting('coverImageId', 'cover-image'),
})
