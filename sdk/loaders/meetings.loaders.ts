import { defineLoaders } from '../interfaces'

export default defineLoaders(({ inMemoryDb, command }) => ({
  MEETINGS: { load: () => inMemoryDb.getData().get('MEETINGS', {}) ?? command('syncMeetings', undefined) },
}))
