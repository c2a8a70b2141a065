/**
 * What the device has answers at once; the server is asked besides, for the next time. The start of the store never
 * waits for a background.
 */
import { backgroundResourceRoles } from '#shared/constants/data-model/backgrounds'
import { TavrikError } from '#shared/errors/errors'
import { defineCommands } from '../interfaces'
import { inBackground } from '../sync/in-background'
import { takeBackgrounds } from './take-backgrounds'

export default defineCommands(({ inMemoryDb, tavrikFetch }) => {
  const ofPlatform = () =>
    (inMemoryDb.getData().get('BACKGROUNDS', {}) ?? []).filter(({ userId, listId }) => !userId && !listId)
  let renewal: Promise<unknown> | undefined

  /** Without a connection there are none, and the next one who needs them asks again. */
  function renew(): Promise<unknown> {
    renewal = tavrikFetch('GET backgrounds')
      .then(backgrounds => takeBackgrounds(inMemoryDb, backgrounds))
      .catch(() => {
        renewal = undefined
      })
    return renewal
  }

  return {
    async getDefaultBackground(wanted) {
      await inMemoryDb.initialLoad
      if (ofPlatform().length === 0) await renew()
      else if (!renewal) void renew()
      const role = wanted?.dark ? backgroundResourceRoles.DARK_DEFAULT : backgroundResourceRoles.LIGHT_DEFAULT
      return ofPlatform().find(({ resourceRole }) => resourceRole === role) ?? ofPlatform()[0]
    },
    async getBackground({ backgroundId }) {
      await inMemoryDb.initialLoad
      const held = inMemoryDb.getData().get('BACKGROUND', { id: backgroundId })
      const ask = async () =>
        (
          await takeBackgrounds(inMemoryDb, [
            await tavrikFetch('GET backgrounds/:backgroundId', { backgroundId }),
          ] as const)
        )[0]
      if (!held) return ask()
      // People change and delete their own pictures past the store. Where the server is silent, the held one stays.
      const forgetIfGone = async (error: unknown) => {
        if (TavrikError.from(error).key === 'NOT_FOUND')
          await inMemoryDb.update(step => step.set('BACKGROUND', { id: backgroundId }, null))
      }
      if (held.userId || held.listId) inBackground(() => ask().catch(forgetIfGone))
      return held
    },
  }
})
