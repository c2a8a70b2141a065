/*
 * Sets out the actions on several entries at once as test cases. They start from the three tasks
 * of addTasks and address the list as a whole through `many`; the payload says which entries are
 * meant, by their uuids or by a flag for all. The looks are those of the single entries, widened
 * where the outcome lies in the archive, in another list or in a particular field.
 */
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { defineCases, members } from './cases'
import { addTasks, creators, editors, editorsOfAll, entriesOn, lookAtArchive } from './entries.cases'

/**
 * Unlike the base for single entries, this one also sets `allowed`; cases open to other roles
 * replace it after the spread.
 */
const usual = { offline: 'shown', canBeUndone: true, allowed: editors } as const

export default defineCases({
  CREATE_LIST_ENTRIES_BULK: {
    ...usual,
    allowed: creators,
    async prepare(world) {
      const { many, titled, lookAt } = await addTasks(world)
      return { identifiers: many, payload: { entries: [titled('Tea'), titled('Honey')] }, look: lookAt() }
    },
  },
  DEPRECATE_LIST_ENTRIES: {
    ...usual,
    // Sends a uuid and the flag for all together, and the look shows which of Milk, Bread and Jam
    // are still live.
    async prepare(world) {
      const { many, bread, lookAt } = await addTasks(world)
      return { identifiers: many, payload: { listEntryUuids: [bread.uuid], shouldDeleteAll: true }, look: lookAt() }
    },
  },
  RESTORE_LIST_ENTRIES: {
    ...usual,
    // Archives with the flag and an empty list of uuids first, then restores with the flag and
    // Bread named.
    async prepare(world) {
      const { many, bread, lookAt } = await addTasks(world)
      await world.act('DEPRECATE_LIST_ENTRIES', many, { listEntryUuids: [], shouldDeleteAll: true })
      return { identifiers: many, payload: { listEntryUuids: [bread.uuid], shouldRestoreAll: true }, look: lookAt() }
    },
  },
  DELETE_LIST_ENTRIES: {
    ...usual,
    canBeUndone: false,
    // Milk and Jam are archived first and Bread stays live. The archive starts with those two and
    // is empty once both are deleted.
    async prepare(world) {
      const { many, milk, jam } = await addTasks(world)
      const listEntryUuids = [milk.uuid, jam.uuid]
      await world.act('DEPRECATE_LIST_ENTRIES', many, { listEntryUuids })
      return { identifiers: many, payload: { listEntryUuids }, look: lookAtArchive(world) }
    },
  },
  MOVE_LIST_ENTRIES_TO_LIST: {
    ...usual,
    canBeUndone: false,
    allowed: members,
    // The target list has to exist before the payload and the look can name it. Jam's new uuid is
    // chosen here and sent in the map from old to new, so it is the same on each attempt.
    async prepare(world) {
      const { many, jam, lookAt } = await addTasks(world)
      const targetListId = (
        await world.act('CREATE_LIST', {}, { workspaceId: world.workspaceId, name: 'Cellar', resourceType: 'taskList' })
      ).id as number
      return {
        identifiers: many,
        payload: {
          listEntryUuids: [jam.uuid],
          targetListId,
          listEntryUuidMap: { [jam.uuid]: createUUID() },
          deprecateSourceEntries: true,
        },
        // Looks at both ends: what is still live in the source, and the titles in the target. The
        // target reads as empty as long as the device holds no entries for it.
        look: device => [lookAt()(device), entriesOn(device, targetListId).map(({ displayString }) => displayString)],
      }
    },
  },
  COPY_LIST_ENTRIES: {
    ...usual,
    offline: 'refused',
    // The payload names just the source uuid; in contrast to moving, it has no map with a uuid for
    // the copy.
    async prepare(world) {
      const { many, jam, lookAt } = await addTasks(world)
      return { identifiers: many, payload: { listEntryUuids: [jam.uuid] }, look: lookAt() }
    },
  },
  BULK_ACTION_LIST_ENTRIES: {
    ...usual,
    allowed: editorsOfAll,
    // The field is named by its numeric id in the payload, but its values are read back under a
    // key with its uuid. `stages[1]` is the second category, `doing`.
    async prepare(world) {
      const { many, jam, lookAt } = await addTasks(world)
      const stage = world.field('stage')
      return {
        identifiers: many,
        payload: {
          listEntryUuids: [jam.uuid],
          selectAll: true,
          listElementId: stage.id as number,
          bulkAction: 'set',
          value: [world.stages[1]],
        },
        look: lookAt(entry => entry[`${stage.uuid}_categories`]),
      }
    },
  },
  ADJUST_DATES_FOR_DEPENDENCIES: {
    ...usual,
    offline: 'refused',
    allowed: editorsOfAll,
    // Cake refers to Dough, so Dough has to be added first to have a uuid. Cake's date, 3 March,
    // lies seven days before Dough's, 10 March, which gives the action something to adjust. Milk,
    // Bread and Jam have no date and show null.
    async prepare(world) {
      const { many, lookAt } = await addTasks(world)
      const date = world.field('dueDate').uuid
      const dependencies = world.field('dependencies').uuid
      const dough = await world.addEntry('Dough', toValue(`${date}_date`, '2031-03-10'))
      await world.addEntry('Cake', {
        ...toValue(`${date}_date`, '2031-03-03'),
        ...toValue(`${dependencies}_references`, [dough.uuid]),
      })
      return {
        identifiers: many,
        payload: { dateElementAllId: date, dependencyElementAllId: dependencies },
        look: lookAt(entry => entry[`${date}_date`] ?? null),
      }
    },
  },
  SAVE_VOLATILE_LIST_SORT_ORDER: {
    ...usual,
    // Sorting by title turns Milk, Bread, Jam into Bread, Jam, Milk, and the look reads that from
    // the saved `sortOrder` of the entries.
    async prepare(world) {
      const { many, lookAt } = await addTasks(world)
      return {
        identifiers: many,
        payload: { orderBy: [{ elementId: world.field('title').id, direction: 'asc' }] },
        look: lookAt(),
      }
    },
  },
})
