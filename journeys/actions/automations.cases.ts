/*
 * Builds the cases for creating, changing, archiving and resetting an automation. `planned`
 * describes one that does not exist yet, and `made` creates it on the server and returns its
 * identifiers, so that the other cases have something to act on. All share one `look`.
 */
import { archive, whenCreatedIn } from '#shared/automations/testing'
import { createUUID } from '#shared/utils/random'
import { admins, defineCases } from './cases'
import type { Device } from './device'
import type { ActionWorld } from './world'

const look = (device: Device) =>
  device
    .get('AUTOMATIONS', {})
    ?.map(({ name, active, actions, consecutiveErrorCount }) => [name, active, actions, consecutiveErrorCount])
const planned = ({ owner, listId }: ActionWorld) => ({
  identifiers: { organizationId: owner.user.organizationId as number, uuid: createUUID() },
  payload: { name: 'Tidy up', trigger: whenCreatedIn(listId), actions: [archive()] },
  look,
})
async function made(world: ActionWorld) {
  // Called once only, since each call makes another uuid and the identifiers returned must be
  // those created.
  const { identifiers, payload } = planned(world)
  await world.act('CREATE_AUTOMATION', identifiers, payload)
  return { identifiers, payload: {}, look }
}
const waits = { allowed: admins, offline: 'refused', canBeUndone: false } as const

export default defineCases({
  CREATE_AUTOMATION: { ...waits, prepare: planned },
  UPDATE_AUTOMATION: {
    ...waits,
    // Two actions in place of one, so that `look` shows a change in `actions` as well as in
    // `active`.
    prepare: async world => ({ ...(await made(world)), payload: { active: false, actions: [archive(), archive()] } }),
  },
  DEPRECATE_AUTOMATION: { ...waits, prepare: made },
  RESET_AUTOMATION_ERRORS: {
    ...waits,
    async prepare(world) {
      const prepared = await made(world)
      // Gives the reset something to clear; the count goes straight into the database, so no
      // failing runs are needed.
      world.runtime.database.exec('UPDATE automations SET consecutiveErrorCount = 5')
      return prepared
    },
  },
})
