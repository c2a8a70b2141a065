import { defineLoaders } from '../interfaces'
import { inTagOrder } from '../storage/tags.take'

export default defineLoaders(({ optimisticState, command }) => {
  /** Everybody who is signed in has a tag: without one, nothing of them has come to this device yet. */
  async function getData() {
    await optimisticState.initialLoad
    const data = optimisticState.getData()
    if (data.get('CURRENT_USER', {}) && !data.get('USER_TAGS', {})?.length)
      await command('syncAllUserResources', undefined)
    return optimisticState.getData()
  }
  return {
    USER_TAGS: { load: async () => inTagOrder((await getData()).get('USER_TAGS', {}) ?? []) },
    USER_TAG_ASSIGNMENTS: { load: async () => (await getData()).get('USER_TAG_ASSIGNMENTS', {}) ?? [] },
  }
})
