import { defineSocketHandlers } from '../interfaces'
import { inBackground } from './in-background'

export default defineSocketHandlers(({ inMemoryDb, command }) => {
  const synchronize = () => inBackground(() => command('syncMeetings', undefined))
  /** They have no time stamp, and are asked for again only where somebody has looked. */
  const refresh = () => inMemoryDb.getData().get('MEETINGS', {}) && synchronize()
  return { 'socket::sync::meetings': synchronize, 'socket::sync::accesses': refresh, online: refresh }
})
