import { defineSocketHandlers } from '../interfaces'
import { inBackground } from './in-background'

export default defineSocketHandlers(({ inMemoryDb, command }) => {
  const synchronize = () =>
    inMemoryDb.getData().get('CURRENT_USER', {}) && inBackground(() => command('syncAutomations', undefined))
  // Another role in the same place shows other ones.
  return { 'socket::sync::automations': synchronize, 'socket::sync::accesses': synchronize }
})
