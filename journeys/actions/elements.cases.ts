/*
 * Sets out the actions on a list's fields and their categories as test cases. Most prepare through
 * onField, which adds an entry and picks a field by its role, and most look through lookAtFields,
 * which puts the fields next to what the entries hold in them. A change that reaches the field but
 * not the entries, or the other way round, therefore shows up in one look. Cases for restoring or
 * deleting a field archive it through the world first.
 */
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { admins, defineCases } from './cases'
import type { Device } from './device'
import { editorsOfAll, entriesOn } from './entries.cases'
import type { ActionWorld } from './world'

/** Every field in its order, with the names of its categories and what the entries hold in it. */
const lookAtFields =
  ({ listId }: ActionWorld) =>
  async (device: Device) =>
    (await device.load('LIST_ELEMENTS', 'load', { listId }, undefined)).map(({ uuid, name, elementData }) => [
      name,
      elementData?.predefinedCategories?.map(category => category.name),
      elementData?.mindmapData,
      entriesOn(device, listId).map(
        entry =>
          (entry[`${uuid}_categories_sort`] as { name: string }[] | undefined)?.map(category => category.name) ?? [],
      ),
    ])

/**
 * The entry gives lookAtFields a row to show for each field, so the look isn't limited to the
 * fields themselves. Callers that need another payload spread this result first and name theirs
 * after it.
 */
async function onField(world: ActionWorld, role: string) {
  await world.addEntry('Milk, Bread')
  return { identifiers: { listId: world.listId, uuid: world.field(role).uuid }, payload: {}, look: lookAtFields(world) }
}

/**
 * The two bases differ in `offline` alone. Cases spread one of them first, so an `allowed` or
 * `canBeUndone` named below the spread replaces the one from here.
 */
const waiting = { allowed: admins, offline: 'refused', canBeUndone: false } as const
const shown = { ...waiting, offline: 'shown' } as const

export default defineCases({
  CREATE_LIST_ELEMENT: {
    ...waiting,
    prepare: world => ({
      identifiers: { listId: world.listId, uuid: createUUID() },
      payload: { name: 'Price', elementcategory: elementcategoriesByName.Number.id },
      look: lookAtFields(world),
    }),
  },
  COPY_LIST_ELEMENT: {
    ...waiting,
    // Two fields are in play. The identifiers and `newElementParams` share the new uuid, while the
    // uuid from onField, that of the stage field, moves into `uuidOfElementToCopy`.
    async prepare(world) {
      const { identifiers, look } = await onField(world, 'stage')
      const uuid = createUUID()
      const payload = {
        newElementParams: { uuid, name: 'Former status' },
        copyEntryValues: true,
        uuidOfElementToCopy: identifiers.uuid,
      }
      return { identifiers: { ...identifiers, uuid }, payload, look }
    },
  },
  UPDATE_LIST_ELEMENT: {
    ...shown,
    canBeUndone: true,
    async prepare(world) {
      const { elementData } = world.field('stage')
      // One payload drops, reorders and renames categories: from A, B and C it makes B! and A!,
      // leaving C out. slice has to come before reverse, because reverse works in place and would
      // otherwise turn round the array that the world's own field holds.
      const predefinedCategories = elementData?.predefinedCategories
        ?.slice(0, 2)
        .reverse()
        .map(category => ({ ...category, name: `${category.name}!` }))
      return {
        ...(await onField(world, 'stage')),
        payload: { name: 'Stage', elementData: { ...elementData, predefinedCategories } },
      }
    },
  },
  UPDATE_MINDMAP: {
    ...shown,
    canBeUndone: true,
    allowed: editorsOfAll,
    // The field is added during preparation, so its uuid is known before the identifiers are
    // built. The map starts out empty, and lookAtFields shows `mindmapData` beside the names.
    prepare: async world => ({
      identifiers: { listId: world.listId, uuid: (await world.addField('Hierarchy')).uuid },
      payload: { mindmapData: { nodeIdToEntryUuidMap: {} } },
      look: lookAtFields(world),
    }),
  },
  SORT_LIST_ELEMENT: {
    ...shown,
    canBeUndone: true,
    prepare: world => ({
      identifiers: { listId: world.listId },
      payload: { toSortId: world.field('dueDate').id, beforeAnchorId: -1 },
      look: lookAtFields(world),
    }),
  },
  MIGRATE_LIST_ELEMENT: {
    ...waiting,
    // The payload stands after the spread to replace the empty one from onField. The title field
    // holds the text 'Milk, Bread' at this point, and the look shows which categories the entry
    // has after the field has turned into one of categories.
    prepare: async world => ({
      ...(await onField(world, 'title')),
      payload: { newElementPrototype: { name: 'Goods', elementcategory: elementcategoriesByName.Categories.id } },
    }),
  },
  DEPRECATE_LIST_ELEMENT: { ...shown, canBeUndone: true, prepare: world => onField(world, 'tags') },
  /** Devices don't keep archived fields. */
  RESTORE_LIST_ELEMENT: {
    ...waiting,
    canBeUndone: true,
    // onField runs before archiving because it looks the field up by role. The same identifiers
    // then serve for archiving here and for restoring in the case itself.
    async prepare(world) {
      const prepared = await onField(world, 'tags')
      await world.act('DEPRECATE_LIST_ELEMENT', prepared.identifiers, {})
      return prepared
    },
  },
  DELETE_LIST_ELEMENT: {
    ...waiting,
    // The uuid is read while the field is still live, and the value is stored before archiving.
    async prepare({ listId, field, addEntry, act }) {
      const identifiers = { listId, uuid: field('notes').uuid }
      await addEntry('Milk', toValue(`${identifiers.uuid}_text`, 'Two bottles'))
      await act('DEPRECATE_LIST_ELEMENT', identifiers, {})
      return {
        identifiers,
        payload: {},
        // Reads the value straight from the entries, under the key made of the field's uuid,
        // because the field is archived by now. Before the deletion this gives 'Two bottles'.
        look: device => entriesOn(device, listId).map(entry => entry[`${identifiers.uuid}_text`]),
      }
    },
  },
  SORT_CATEGORIES: {
    ...shown,
    canBeUndone: true,
    allowed: [...editorsOfAll, 'ownEntries'],
    prepare({ listId, field, stages: [todo, doing, done] }) {
      const identifiers = { listId, elementId: field('stage').id }
      return {
        identifiers,
        payload: { toSortId: [done], beforeAnchorId: [todo] },
        // As long as nobody has moved a column they stand in the order of the labels.
        look: device =>
          device.get('CATEGORY_SORT_ORDER', identifiers)?.sortedCategoryIds ?? [todo, doing, done].map(id => [id]),
      }
    },
  },
  /** The entries lose the category, also where they hold another one besides. */
  DELETE_CATEGORIES_COMBINATION: {
    ...waiting,
    async prepare(world) {
      const { listId, field, stages, addEntry } = world
      const [todo, doing] = stages
      const key = `${field('stage').uuid}_categories` as const
      await addEntry('Milk', toValue(key, [doing]))
      await addEntry('Bread', toValue(key, [todo, doing]))
      return {
        identifiers: { listId, elementId: field('stage').id },
        payload: { combination: [doing] },
        look: lookAtFields(world),
      }
    },
  },
})
