/*
 * Tells the suite how to try the actions on notifications and reminders. Each `prepare` brings a
 * fresh world into a starting state, then returns the action's identifiers and payload with a
 * `look` that reads the result. The reminder cases start from one shared set-up and replace only
 * what differs, so the reminder made there is the one that gets updated or deprecated.
 */
import type { Reminder } from '#contract/reminders'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { type Case, defineCases, listMembers, owner } from './cases'
import type { Device } from './device'
import type { ActionWorld } from './world'

/** Milk is due in many years, and the owner wants to hear of it a day before. */
async function addReminder(world: ActionWorld) {
  const { listId, field } = world
  const { id: elementId, uuid } = field('dueDate')
  const entry = await world.addEntry('Milk', {
    ...toValue(`${uuid}_date`, '2099-03-03T12:00:00.000Z'),
    ...toValue(`${uuid}_hasTime`, true),
  })
  // The create case takes `about` too, so its new reminder stands on the same entry and field as
  // this one.
  const about = { listId, entryId: entry.id as number, elementId }
  const identifiers = { uuid: createUUID() }
  await world.act('CREATE_REMINDER', identifiers, { ...about, offset: '1 day' })
  // Devices keep none.
  const look = async () =>
    ((await world.ask('GET users/me/reminders')) as Reminder[]).map(({ offset, alarmDate }) => [offset, alarmDate])
  // `look` takes no device and asks the server each time, so its result is the same whichever
  // device the suite passes in.
  return { about, identifiers, look }
}

/**
 * Spread first in each reminder case, so that a case can still replace a value, as the create case
 * does with `allowed`.
 */
const ofReminder = { offline: 'refused', canBeUndone: false, allowed: owner } as const satisfies Partial<Case>

export default defineCases({
  UPDATE_NOTIFICATIONS: {
    offline: 'shown',
    canBeUndone: true,
    allowed: owner,
    // Notifications need a second person: she is given access to the list first, then writes two
    // comments that mention the owner.
    async prepare({ act, ask, person, runtime, listId }) {
      const { user } = person('amira')
      await act('CREATE_LIST_ACCESS', { listId }, { uuid: createUUID(), userUUID: user.uuid })
      for (const message of ['@mara one', '@mara two'])
        await runtime.actAs({ user })('CREATE_LIST_COMMENT', { listId, uuid: createUUID() }, { message })
      const [{ id }] = (await ask('GET users/me/notifications')).notifications as [never]
      async function look({ load }: Device) {
        // Loads the current and the deprecated notifications, in that order. The update sets
        // `isDeprecated`, so its message should leave the first list and turn up in the second as
        // read.
        const pages = await Promise.all(
          [false, true].map(isDeprecated => load('NOTIFICATIONS', 'load', {}, { isDeprecated })),
        )
        const counted = await load('MINIMAL_NEW_NOTIFICATIONS', 'load', {}, undefined)
        return [
          counted.length,
          ...pages.map(({ notifications }) =>
            notifications.map(({ activityMessage, isRead }) => [activityMessage, isRead]),
          ),
        ]
      }
      return {
        identifiers: {},
        payload: { where: { notificationId: id }, update: { isDeprecated: true, isRead: true, isNew: false } },
        look,
      }
    },
  },
  CREATE_REMINDER: {
    ...ofReminder,
    allowed: [...listMembers.filter(role => role !== 'ownEntries'), 'commentOnly', 'readOnly'],
    // A fresh uuid makes this a second reminder beside the one for "1 day", so the look grows from
    // one row to two.
    async prepare(world) {
      const { about, look } = await addReminder(world)
      return { identifiers: { uuid: createUUID() }, payload: { ...about, offset: '-3 hour' }, look }
    },
  },
  UPDATE_REMINDER: {
    ...ofReminder,
    // Keeps the identifiers of the reminder just made, whose offset goes from "1 day" to "1 week".
    prepare: async world => ({ ...(await addReminder(world)), payload: { reminder: { offset: '1 week' } } }),
  },
  DEPRECATE_REMINDER: { ...ofReminder, prepare: async world => ({ ...(await addReminder(world)), payload: {} }) },
})
