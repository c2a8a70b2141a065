/*
 * Sets out the actions on single entries as test cases, and holds the helpers that the cases for
 * fields, files and many entries share. A prepare usually calls addTasks, which puts Milk, Bread
 * and Jam on the list, and takes from it the identifiers of Milk, a maker of new entries and a
 * look. That look shows live entries in their order; lookAtArchive shows the archived ones. Where
 * an action needs an earlier state, such as an archived entry, the world brings it about before
 * the case is returned.
 */
import type { ListEntry } from '#contract/entries'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { defineCases, listMembers, members } from './cases'
import type { Device } from './device'
import type { ActionRole, ActionWorld } from './world'

/**
 * Adding builds on `listMembers`, while the two lists for editing below build on `members`.
 */
export const creators: readonly ActionRole[] = [...listMembers, 'passwordGuest']
/** The entries that are prepared are assigned to nobody. */
export const editors: readonly ActionRole[] = [...members, 'passwordGuest', 'twoFields']
/** For what needs a field besides title and due date. */
export const editorsOfAll: readonly ActionRole[] = [...members, 'passwordGuest']

/**
 * Spreads the values into a new array, so callers may filter and sort without touching what the
 * device holds. A list the device doesn't have gives an empty array.
 */
export const entriesOn = (device: Device, listId: number): ListEntry[] => [
  ...(device.get('LIST_ENTRIES', { listId })?.values() ?? []),
]

/** Three tasks, and how they look to somebody: in their order, with what `show` picks. */
export async function addTasks({ addEntry, listId, field }: ActionWorld) {
  // Added one after the other, not in parallel, so that their order on the list is settled: Milk,
  // Bread, Jam.
  const milk = await addEntry('Milk')
  const bread = await addEntry('Bread')
  const jam = await addEntry('Jam')
  return {
    milk,
    bread,
    jam,
    one: { listId, uuid: milk.uuid },
    many: { listId },
    // Each call makes a new uuid. A case that needs it in both identifiers and payload has to keep
    // the result and not call twice.
    titled: (title: string) => ({ uuid: createUUID(), ...toValue(`${field('title').uuid}_text`, title) }),
    // Gives a pair of title and whatever `show` picks for each live entry. Without `show` the
    // second half is null, so the three tasks read [Milk, null], [Bread, null], [Jam, null].
    // `sortOrder` is turned into a number first, so that 10 doesn't sort before 9 as text would.
    lookAt:
      (show: (entry: ListEntry) => unknown = () => null) =>
      (device: Device) =>
        entriesOn(device, listId)
          .filter(({ deprecated_at }) => !deprecated_at)
          .sort((one, other) => Number(one.sortOrder) - Number(other.sortOrder))
          .map(entry => [entry.displayString, show(entry)]),
  }
}

/**
 * The counterpart of `lookAt`: archived entries alone, by title, in the order in which the device
 * holds them.
 */
export const lookAtArchive =
  ({ listId }: ActionWorld) =>
  (device: Device) =>
    entriesOn(device, listId)
      .filter(({ deprecated_at }) => deprecated_at)
      .map(({ displayString }) => displayString)

const usual = { offline: 'shown', canBeUndone: true } as const
/**
 * Made once when the module loads, so the uuid is the same wherever the checklist is used.
 * Converting it relies on that: the checklist is stored first and then named by this uuid.
 */
const checklists = [{ uuid: createUUID(), name: 'Needed', items: [{ text: 'Spoon', checked: false }] }]
/**
 * Shows where an entry stands in the hierarchy of the subtasks field; the key is built from that
 * field's uuid.
 */
const pathIn = (world: ActionWorld) => (entry: ListEntry) => entry[`${world.field('subtasks').uuid}_path`]

export default defineCases({
  CREATE_LIST_ENTRY: {
    ...usual,
    allowed: creators,
    // `tea` is made once, so the identifiers and the payload carry the same uuid.
    async prepare(world) {
      const { titled, lookAt } = await addTasks(world)
      const tea = titled('Tea')
      return { identifiers: { listId: world.listId, uuid: tea.uuid }, payload: tea, look: lookAt() }
    },
  },
  SUBMIT_LIST_ENTRY_FORM: {
    ...usual,
    canBeUndone: false,
    allowed: creators,
    async prepare(world) {
      const { titled, lookAt } = await addTasks(world)
      const entry = titled('Tea')
      return {
        identifiers: { listId: world.listId, uuid: entry.uuid },
        payload: { entry, formViewId: 1 },
        look: lookAt(),
      }
    },
  },
  CREATE_SUBENTRY: {
    ...usual,
    allowed: editorsOfAll,
    // The identifiers name Milk, the parent; the new entry brings its own uuid inside `subentry`.
    async prepare(world) {
      const { one, titled, lookAt } = await addTasks(world)
      return {
        identifiers: one,
        payload: { subentry: titled('Tea'), listElementUuid: world.field('subtasks').uuid },
        look: lookAt(pathIn(world)),
      }
    },
  },
  CREATE_SUBENTRIES_BULK: {
    ...usual,
    allowed: editorsOfAll,
    // Tea names no depth and Honey asks for 2, so one request covers wrappers with and without
    // `targetDepth`. The look shows the path each of them ends up with.
    async prepare(world) {
      const { one, titled, lookAt } = await addTasks(world)
      const subentryWrappers = [{ entry: titled('Tea') }, { entry: titled('Honey'), targetDepth: 2 }]
      return {
        identifiers: one,
        payload: { subentryWrappers, listElementUuid: world.field('subtasks').uuid },
        look: lookAt(pathIn(world)),
      }
    },
  },
  UPDATE_LIST_ENTRY: {
    ...usual,
    allowed: editors,
    async prepare(world) {
      const { one, lookAt } = await addTasks(world)
      return { identifiers: one, payload: toValue(`${world.field('title').uuid}_text`, 'Oat milk'), look: lookAt() }
    },
  },
  UPDATE_CHECKLISTS_OF_LIST_ENTRY: {
    ...usual,
    allowed: editors,
    async prepare(world) {
      const { one, lookAt } = await addTasks(world)
      return { identifiers: one, payload: checklists, look: lookAt(entry => entry.checklists ?? []) }
    },
  },
  CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES: {
    ...usual,
    canBeUndone: false,
    allowed: editorsOfAll,
    // The checklist has to be on Milk before it can be converted, so the world stores it first.
    // Its one item, Spoon, is what can become a subentry.
    async prepare(world) {
      const { one, lookAt } = await addTasks(world)
      await world.act('UPDATE_CHECKLISTS_OF_LIST_ENTRY', one, checklists)
      const payload = { checklistUuid: checklists[0]?.uuid as string, listElementUuid: world.field('subtasks').uuid }
      return { identifiers: one, payload, look: lookAt(pathIn(world)) }
    },
  },
  DEPRECATE_LIST_ENTRY: {
    ...usual,
    allowed: editors,
    async prepare(world) {
      const { one, lookAt } = await addTasks(world)
      return { identifiers: one, payload: {}, look: lookAt() }
    },
  },
  RESTORE_LIST_ENTRY: {
    ...usual,
    allowed: editors,
    // Milk is archived first, so the look starts with Bread and Jam and gains Milk when it is
    // restored.
    async prepare(world) {
      const { one, lookAt } = await addTasks(world)
      await world.act('DEPRECATE_LIST_ENTRY', one, {})
      return { identifiers: one, payload: {}, look: lookAt() }
    },
  },
  DELETE_LIST_ENTRY: {
    ...usual,
    canBeUndone: false,
    allowed: editors,
    // Looks at the archive, because `lookAt` leaves archived entries out and would show Bread and
    // Jam both before and after. The archive starts with Milk and is empty once Milk is gone.
    async prepare(world) {
      const { one } = await addTasks(world)
      await world.act('DEPRECATE_LIST_ENTRY', one, {})
      return { identifiers: one, payload: {}, look: lookAtArchive(world) }
    },
  },
  REORDER_LIST_ENTRY: {
    ...usual,
    allowed: editors,
    // Milk goes before Jam, which turns Milk, Bread, Jam into Bread, Milk, Jam.
    async prepare(world) {
      const { one, jam, lookAt } = await addTasks(world)
      return { identifiers: one, payload: { beforeAnchorUuid: jam.uuid }, look: lookAt() }
    },
  },
  UPDATE_PATH_OF_LIST_ENTRY: {
    ...usual,
    allowed: editorsOfAll,
    // Moves Milk within the hierarchy of the subtasks field, with Bread as the anchor and a depth
    // of 1. The look reads the entry's parents instead of its path, and an empty array where it
    // has none.
    async prepare(world) {
      const { one, bread, lookAt } = await addTasks(world)
      const payload = { elementAllId: world.field('subtasks').uuid, beforeAnchorAllId: bread.uuid, targetDepth: 1 }
      return {
        identifiers: one,
        payload,
        look: lookAt(entry => entry[`${world.field('subtasks').uuid}_parents`] ?? []),
      }
    },
  },
})
