import { defineLoaders } from '../interfaces'
import { inTagOrder } from '../storage/take-tags'
import { awaitFirstCopy } from './first-copy'

export default defineLoaders(({ optimisticState, command }) => {
  /** Everybody who is signed in has a tag: without one, nothing of them has come to this device yet. */
  async function getData() {
    await optimisticState.initialLoad
    const isHere = () => Boolean(optimisticState.getData().get('USER_TAGS', {})?.length)
    if (optimisticState.getData().get('CURRENT_USER', {})) await awaitFirstCopy({ optimisticState, command }, isHere)
    return optimisticState.getData()
  }
  return {
    USER_TAGS: { load: async () => inTagOrder((await getData()).get('USER_TAGS', {}) ?? []) },
    USER_TAG_ASSIGNMENTS: { load: async () => (await getData()).get('USER_TAG_ASSIGNMENTS', {}) ?? [] },
  }
})
