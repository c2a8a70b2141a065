import { defineLoaders } from '../interfaces'
import { takeBackgrounds } from './take-backgrounds'

export default defineLoaders(({ inMemoryDb, tavrikFetch }) => ({
  BACKGROUNDS: {
    loadForMe: async () => takeBackgrounds(inMemoryDb, await tavrikFetch('GET backgrounds/users/me')),
    loadForList: async ({ id }) =>
      takeBackgrounds(inMemoryDb, await tavrikFetch('GET backgrounds/lists/:listAllId', { listAllId: id })),
  },
}))
