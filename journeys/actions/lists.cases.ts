/*
 * Sets out the actions on whole lists as test cases, from creating and arranging them to their
 * pictures and owners. Cases that change one list look through ofList, which pairs its identifiers
 * with a view of a few values; cases that change where lists stand look at all workspaces through
 * `tree` or `order`. What an action needs beforehand, such as a second list, a colleague or an
 * archived state, is set up through the world inside `prepare`.
 */
import type { List } from '#contract/lists'
import { inOrder } from '#shared/places/order'
import { createUUID } from '#shared/utils/random'
import { admins, type Case, defineCases, owner } from './cases'
import { aPicture } from './current-user.cases'
import type { Device } from './device'
import type { ActionWorld } from './world'

/** Every workspace with its lists in their order. */
export const tree = (device: Device) =>
  Object.fromEntries(
    (device.get('WORKSPACES_WITH_LISTS', {}) ?? []).map(({ name, lists = [] }) => [
      name,
      lists.map(list => [list.name, list.sortOrder]),
    ]),
  )

/** The same without the numbers by which they stand there: a list that came and went leaves a gap. */
const order = (device: Device) =>
  Object.fromEntries(
    (device.get('WORKSPACES_WITH_LISTS', {}) ?? []).map(({ name, lists = [] }) => [
      name,
      inOrder(lists).map(list => list.name),
    ]),
  )

/** Somebody with whom Mara works on the list. */
export async function addColleague(world: ActionWorld) {
  // Access is given on the workspace, not on the list itself. The user is returned because
  // transferring a list needs the numeric id, while granting access takes the uuid.
  const { user } = world.person('amira')
  await world.act(
    'CREATE_WORKSPACE_ACCESS',
    { workspaceId: world.workspaceId },
    { uuid: createUUID(), userUUID: user.uuid, roleId: 'workspaceUser' },
  )
  return user
}

/**
 * Returns just the id, for use in a payload. `values` is spread last, so it can replace the
 * world's workspace, as the move to another workspace does.
 */
const addList = async ({ act, workspaceId }: ActionWorld, name: string, values: object = {}) =>
  (await act('CREATE_LIST', {}, { workspaceId, name, ...values })).id
/**
 * Made to be spread into a prepared case, which then adds its payload. If the device doesn't have
 * the list, the look gives the missing value itself and `show` isn't called.
 */
const ofList = (id: number, show: (list: List) => unknown) => ({
  identifiers: { id },
  look(device: Device) {
    const list = device.get('LIST', { id })
    return list && show(list)
  },
})
/**
 * The two bases differ in `offline` alone: 'shown' for `atOnce`, 'refused' for `onServer`. A case
 * that allows others or can be undone says so after the spread.
 */
const atOnce = { allowed: admins, offline: 'shown', canBeUndone: false } as const
const onServer = { allowed: admins, offline: 'refused', canBeUndone: false } as const

const uploading = (key: 'imageId' | 'coverImageId'): Case<'UPLOAD_LIST_IMAGE' | 'UPLOAD_LIST_COVER_IMAGE'> => ({
  ...onServer,
  // Shows whether a picture is set, not its id, as the id is given out on upload and can't be
  // known beforehand.
  prepare: async ({ listId }) => ({
    ...ofList(listId, list => list[key] !== null),
    payload: { file: await aPicture() },
  }),
})
const deleting = (
  key: 'imageId' | 'coverImageId',
  path: string,
): Case<'DELETE_LIST_IMAGE' | 'DELETE_LIST_COVER_IMAGE'> => ({
  ...atOnce,
  // A picture has to be there first, or the look would give false both before and after. `key` is
  // the property on the list and `path` the part of the upload address, which are spelled
  // differently.
  async prepare({ listId, upload }) {
    await upload(`lists/${listId}/${path}`, await aPicture())
    return { ...ofList(listId, list => list[key] !== null), payload: {} }
  },
})

export default defineCases({
  CREATE_LIST: {
    ...onServer,
    // The name is sent with a space on either side, and `tree` shows it as the device holds it, so
    // a difference in trimming between device and server would be seen.
    prepare: ({ workspaceId }) => ({ identifiers: {}, payload: { workspaceId, name: ' Ideas ' }, look: tree }),
  },
  UPDATE_LIST: {
    ...atOnce,
    canBeUndone: true,
    // Settles a starting point that tells merging from replacing. From kept 1 and changed 1, the
    // payload's changed 2 and added {} merge into kept 1, changed 2, added {}; had the settings
    // been replaced, `kept` would be gone.
    async prepare({ act, listId }) {
      await act('UPDATE_LIST', { id: listId }, { settings: { kept: 1, changed: 1 } })
      const show = ({ name, iconClassNames, settings }: List) => [
        name,
        iconClassNames,
        settings?.kept,
        settings?.changed,
        settings?.added ?? null,
      ]
      return {
        ...ofList(listId, show),
        payload: { name: ' Chores ', iconClassNames: 'ti ti-star', settings: { changed: 2, added: {} } },
      }
    },
  },
  UPDATE_LIST_VISIBILITY: {
    ...atOnce,
    allowed: owner,
    canBeUndone: true,
    prepare: ({ listId }) => ({ ...ofList(listId, list => list.visibility), payload: { visibility: 0 } }),
  },
  UPDATE_LIST_BACKGROUND: {
    ...atOnce,
    canBeUndone: true,
    // Sets a background first, so that the null in the payload is a real change from 3.
    async prepare({ act, listId }) {
      await act('UPDATE_LIST_BACKGROUND', { id: listId }, { backgroundId: 3 })
      return { ...ofList(listId, list => list.backgroundId), payload: { backgroundId: null } }
    },
  },
  REORDER_LISTS_OF_WORKSPACE: {
    ...atOnce,
    canBeUndone: true,
    // Second is created before Third, which is created while the payload is built, so the
    // workspace holds three lists when the action is sent.
    async prepare(world) {
      await addList(world, 'Second')
      return {
        identifiers: { id: world.workspaceId },
        payload: { toSortId: await addList(world, 'Third'), beforeAnchorId: -1 },
        look: tree,
      }
    },
  },
  MOVE_LIST_TO_WORKSPACE: {
    ...atOnce,
    canBeUndone: true,
    allowed: owner,
    // The inner workspace gets First and then Last, and the list is to go before First, giving the
    // moved list, First, Last. The look is `order`, as the numbers may have gaps where a list has
    // left.
    async prepare(world) {
      const workspaceId = (
        await world.act('CREATE_WORKSPACE', {}, { name: 'Inner', parentWorkspaceId: world.workspaceId })
      ).id
      const beforeAnchorId = await addList(world, 'First', { workspaceId })
      await addList(world, 'Last', { workspaceId })
      return { identifiers: {}, payload: { listId: world.listId, workspaceId, beforeAnchorId }, look: order }
    },
  },
  DEPRECATE_LIST: {
    ...onServer,
    allowed: owner,
    canBeUndone: true,
    prepare: ({ listId }) => ({ identifiers: { id: listId }, payload: {}, look: tree }),
  },
  RESTORE_LIST: {
    ...onServer,
    allowed: owner,
    canBeUndone: true,
    // Archived through the world first, so the list is missing from `tree` until the action brings
    // it back.
    async prepare({ act, listId }) {
      await act('DEPRECATE_LIST', { id: listId }, {})
      return { identifiers: { id: listId }, payload: {}, look: tree }
    },
  },
  DELETE_LIST: {
    ...onServer,
    allowed: owner,
    // The list holds an entry and is archived before it is deleted, so deletion also has to cope
    // with content.
    async prepare({ act, ask, addEntry, listId }) {
      await addEntry('Milk')
      await act('DEPRECATE_LIST', { id: listId }, {})
      return {
        identifiers: { id: listId },
        payload: {},
        // Asks the server for the archived lists, where the name stands until the list is deleted.
        look: async () => (await ask('GET users/me/deprecated-lists')).map(({ name }) => name),
      }
    },
  },
  CLONE_LIST: {
    ...onServer,
    prepare: ({ listId, workspaceId }) => ({
      identifiers: { id: listId },
      payload: { workspaceId, name: 'Copy' },
      look: tree,
    }),
  },
  MIGRATE_LIST_TYPE: {
    ...onServer,
    prepare: ({ listId, field }) => ({
      identifiers: { id: listId },
      payload: { listType: 'database', elementRoles: { title: { elementUUID: field('title').uuid } } },
      // Reads both the list's type and the role of the stage field. The payload assigns a role to
      // the title alone, so the second value shows what becomes of a field it doesn't mention.
      look: device => [
        device.get('LIST', { id: listId })?.resourceType,
        device.get('LIST_ELEMENT', { listId, uuid: field('stage').uuid })?.resourceRole,
      ],
    }),
  },
  TRANSFER_LIST_OWNERSHIP: {
    ...onServer,
    allowed: owner,
    // The colleague joins first, because the payload needs the id. The look turns from false to
    // true when the list has changed hands.
    async prepare(world) {
      const { id: userId } = await addColleague(world)
      return { ...ofList(world.listId, list => list.created_by === userId), payload: { userId } }
    },
  },
  TRANSFER_LIST_APP_OWNERSHIP: {
    ...onServer,
    // Uses a list of its own that starts out with 'forms' as its owner app, so the move to 'base'
    // is a visible change.
    prepare: async world => ({
      ...ofList(await addList(world, 'Form', { ownerAppType: 'forms' }), list => list.ownerAppType),
      payload: { targetAppType: 'base' },
    }),
  },
  UPLOAD_LIST_IMAGE: uploading('imageId'),
  UPLOAD_LIST_COVER_IMAGE: uploading('coverImageId'),
  DELETE_LIST_IMAGE: deleting('imageId', 'image'),
  DELETE_LIST_COVER_IMAGE: deleting('coverImageId', 'cover-image'),
})
