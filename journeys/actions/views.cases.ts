/*
 * Tells the suite how to try the actions on saved views and list filters. Views stand on three
 * kinds of shelf: a list, a workspace or a person. For each kind, one function makes two views and
 * returns them with the shelf's identifiers and a look. Builders for creating, changing and
 * reordering take such a function, so the three kinds go through the same steps and differ only in
 * who is allowed. Filters and the mind map have set-ups of their own.
 */
import type { SavedView } from '#contract/views'
import { createUUID } from '#shared/utils/random'
import { viewTypes } from '#shared/views/view-types'
import { admins, defineCases, listMembers, owner, signedIn } from './cases'
import type { Device } from './device'
import type { ActionWorld } from './world'

/**
 * Keeps the order of the views, so that reordering shows, and leaves out every field not listed
 * here, such as the uuid.
 */
const show = (views: readonly SavedView[]) =>
  views.map(({ name, type, settings, description, isPublic }) => ({ name, type, settings, description, isPublic }))
const changed = { name: 'Wide', description: 'For large screens', settings: { frozen: 2 } }

/** Two views on each kind of shelf, and how all there look. */
async function inList({ act, listId }: ActionWorld) {
  const add = (name: string) =>
    act('CREATE_LIST_VIEW', { listId, uuid: createUUID() }, { name, type: viewTypes.KANBAN, isPublic: true })
  // Made one after the other, so that "First" exists before "Second"; reordering depends on there
  // being two.
  const first = await add('First')
  const second = await add('Second')
  return {
    first,
    second,
    all: { listId },
    look: async (device: Device) => show(await device.load('VIEWS', 'load', { listId }, undefined)),
  }
}
/**
 * Same shape as `inList`, so the builders below can take either. The identifiers in `all` name the
 * workspace instead of the list.
 */
async function inWorkspace({ act, workspaceId }: ActionWorld) {
  const add = (name: string) =>
    act('CREATE_WORKSPACE_VIEW', { workspaceId, uuid: createUUID() }, { name, type: viewTypes.USER_ALL })
  const first = await add('First')
  const second = await add('Second')
  const look = async (device: Device) => show(await device.load('WORKSPACE_VIEWS', 'load', { workspaceId }, undefined))
  return { first, second, all: { workspaceId }, look }
}
async function ofPerson({ act }: ActionWorld) {
  const add = (name: string) => act('CREATE_USER_VIEW', { uuid: createUUID() }, { name, type: viewTypes.USER_ALL })
  const first = await add('First')
  const second = await add('Second')
  return {
    first,
    second,
    all: {},
    // A person's shelf needs no identifiers: the views loaded are those of whoever is signed in on
    // the device.
    look: async (device: Device) => show(await device.load('USER_VIEWS', 'load', {}, undefined)),
  }
}
/**
 * `all` identifies the shelf as a whole, and its type is left open because it differs by kind: a
 * list id, a workspace id or nothing.
 */
type Shelf<All> = (
  world: ActionWorld,
) => Promise<{ first: SavedView; second: SavedView; all: All; look(device: Device): unknown }>

/**
 * Leaves out `allowed`, as the other builders do, because the same action on another shelf is open
 * to other roles.
 */
const creating = <All>(open: Shelf<All>, type: number) => ({
  offline: 'refused' as const,
  canBeUndone: false,
  // The fresh uuid adds a third view to the two that are there.
  prepare: (world: ActionWorld) =>
    open(world).then(({ all, look }) => ({
      identifiers: { ...all, uuid: createUUID() },
      payload: { type, name: 'Third' },
      look,
    })),
})
/**
 * Serves updating, deprecating and copying, which all name an existing view by its uuid. A case
 * can still override `offline` after spreading this, as copying does.
 */
const onFirst = <All, Payload>(open: Shelf<All>, payload: Payload, canBeUndone: boolean) => ({
  offline: 'shown' as const,
  canBeUndone,
  prepare: (world: ActionWorld) =>
    open(world).then(({ first, all, look }) => ({ identifiers: { ...all, uuid: first.uuid }, payload, look })),
})
/**
 * Identifies only the shelf; the view to move is named in the payload. Nothing but the order
 * changes, which the look shows.
 */
const reordering = <All>(open: Shelf<All>) => ({
  offline: 'shown' as const,
  canBeUndone: true,
  prepare: (world: ActionWorld) =>
    open(world).then(({ second, all, look }) => ({
      identifiers: all,
      payload: { toSortUuid: second.uuid, beforeAnchorUuid: null },
      look,
    })),
})

/**
 * A tree with a single term on the title field, whose id is known only once there is a world.
 */
const filterTree = (text: string, { field }: ActionWorld) => ({
  AND: { TERMS: [{ elementId: field('title').id, text }] },
})
/**
 * Makes a filter for "milk" and returns what would turn it into one for "jam". Updating uses the
 * result as it is; the other two cases replace the identifiers or the payload.
 */
async function withFilter(world: ActionWorld) {
  const { listId } = world
  const identifiers = { listId, uuid: createUUID() }
  await world.act('CREATE_LIST_FILTER', identifiers, {
    name: 'Milk',
    isPublic: true,
    filterTree: filterTree('milk', world),
  })
  // Inside the callback, `filterTree` is the loaded value and hides the function above.
  const look = async (device: Device) =>
    (await device.load('LIST_FILTERS', 'load', { listId }, undefined)).map(({ name, filterTree }) => [name, filterTree])
  return { identifiers, payload: { name: 'Jam', filterTree: filterTree('jam', world) }, look }
}

export default defineCases({
  CREATE_LIST_VIEW: { ...creating(inList, viewTypes.CALENDAR), allowed: listMembers },
  UPDATE_LIST_VIEW: { ...onFirst(inList, changed, true), allowed: listMembers },
  DEPRECATE_LIST_VIEW: { ...onFirst(inList, {}, false), allowed: listMembers },
  COPY_LIST_VIEW: { ...onFirst(inList, { name: 'First again' }, false), offline: 'refused', allowed: listMembers },
  REORDER_LIST_VIEW: { ...reordering(inList), allowed: listMembers },
  MIGRATE_MINDMAP_VIEW: {
    offline: 'refused',
    canBeUndone: false,
    allowed: ['owner', 'admin', 'member'],
    async prepare({ act, listId, addEntry, addField, field }) {
      const trip = await addEntry('Trip')
      const tent = await addEntry('Tent')
      const pegs = await addEntry('Pegs')
      // In this tree, "a" holds "note" and "b", and "note" holds "c". The map below gives an entry
      // to "a", "b" and "c" but none to "note", so Pegs hangs under Trip only by way of a node
      // without an entry.
      const root = {
        id: 'root',
        children: [{ id: 'a', children: [{ id: 'note', children: [{ id: 'c' }] }, { id: 'b' }] }],
      }
      await addField('Hierarchy', {
        mindmapData: {
          mindmapDocument: { mindmap: { root } },
          nodeIdToEntryUuidMap: { a: trip.uuid, b: tent.uuid, c: pegs.uuid },
        },
      })
      // The same identifiers make the view, migrate it and find it again in the look.
      const identifiers = { listId, uuid: createUUID() }
      await act('CREATE_LIST_VIEW', identifiers, { type: viewTypes.MINDMAP, isPublic: true })
      // Shows both sides of the migration: the type of the view, and the subtasks that Trip refers
      // to.
      const look = (device: Device) => [
        device.get('VIEW', identifiers)?.type,
        device.get('LIST_ENTRY', { listId, uuid: trip.uuid })?.[`${field('subtasks').uuid}_references`],
      ]
      return { identifiers, payload: {}, look }
    },
  },

  CREATE_WORKSPACE_VIEW: { ...creating(inWorkspace, viewTypes.USER_TODAY), allowed: admins },
  UPDATE_WORKSPACE_VIEW: { ...onFirst(inWorkspace, changed, true), allowed: admins },
  DEPRECATE_WORKSPACE_VIEW: { ...onFirst(inWorkspace, {}, false), allowed: admins },
  REORDER_WORKSPACE_VIEW: { ...reordering(inWorkspace), allowed: admins },

  CREATE_USER_VIEW: { ...creating(ofPerson, viewTypes.USER_TODAY), allowed: signedIn },
  UPDATE_USER_VIEW: { ...onFirst(ofPerson, changed, true), allowed: owner },
  DEPRECATE_USER_VIEW: { ...onFirst(ofPerson, {}, false), allowed: owner },
  REORDER_USER_VIEW: { ...reordering(ofPerson), allowed: owner },

  CREATE_LIST_FILTER: {
    offline: 'refused',
    canBeUndone: false,
    allowed: listMembers,
    // Keeps the payload for "Jam" but takes a fresh uuid, so a second filter appears beside
    // "Milk".
    prepare: async world => ({
      ...(await withFilter(world)),
      identifiers: { listId: world.listId, uuid: createUUID() },
    }),
  },
  UPDATE_LIST_FILTER: { offline: 'shown', canBeUndone: false, allowed: listMembers, prepare: withFilter },
  DEPRECATE_LIST_FILTER: {
    offline: 'refused',
    canBeUndone: false,
    allowed: listMembers,
    // Keeps the identifiers of the filter just made, which are all that this action needs.
    prepare: async world => ({ ...(await withFilter(world)), payload: {} }),
  },
})
