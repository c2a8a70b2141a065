/*
 * Tells the suite how to try the actions on a user's own tags. All cases share a look that reads
 * the tags and their assignments from the device. Assigning and removing also share a set-up, and
 * removing first carries out the assignment that the other case is about.
 */
import { defineCases, owner, signedIn } from './cases'
import type { Device } from './device'
import type { ActionWorld } from './world'

/**
 * Leaves out entries whose tag list is empty, so an entry that lost its last tag looks like one
 * that never had any. For tags [] on entry 7 and [3] on entry 8, the second part is [[8, [3]]].
 */
const look = (device: Device) => [
  device.get('USER_TAGS', {})?.map(({ name, colorHex }) => [name, colorHex]),
  device
    .get('USER_TAG_ASSIGNMENTS', {})
    ?.flatMap(({ listEntryId, tagIds }) => (tagIds.length ? [[listEntryId, tagIds]] : [])),
]
const addTag = ({ act }: ActionWorld, name: string) => act('CREATE_USER_TAG', {}, { name, colorHex: '#34b107' })
/**
 * Makes the entry and the tag but does not join them; the payload names both.
 */
const tagging = async (world: ActionWorld) => ({
  identifiers: {},
  payload: {
    listId: world.listId,
    listEntryId: (await world.addEntry('Milk')).id as number,
    tagId: (await addTag(world, 'Soon')).id as number,
  },
  look,
})
const shown = { allowed: owner, offline: 'shown', canBeUndone: false } as const

export default defineCases({
  CREATE_USER_TAG: {
    ...shown,
    offline: 'refused',
    allowed: signedIn,
    prepare: () => ({ identifiers: {}, payload: { name: 'Soon', colorHex: '#34b107' }, look }),
  },
  UPDATE_USER_TAGS: {
    ...shown,
    async prepare(world) {
      const soon = await addTag(world, 'Soon')
      const later = await addTag(world, 'Later')
      // One payload changes two tags: "Later" gets a new name and place, while "Soon" is
      // deprecated.
      const payload = [
        { ...later, name: 'Some day', sortOrder: 0 },
        { ...soon, deprecated_at: new Date().toISOString() },
      ]
      return { identifiers: {}, payload, look }
    },
  },
  ASSIGN_USER_TAG: { ...shown, canBeUndone: true, prepare: tagging },
  REMOVE_USER_TAG: {
    ...shown,
    canBeUndone: true,
    async prepare(world) {
      const prepared = await tagging(world)
      // Assigned with the same payload that then removes it, so there is something to take away.
      await world.act('ASSIGN_USER_TAG', {}, prepared.payload)
      return prepared
    },
  },
})
