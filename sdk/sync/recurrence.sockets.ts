import { defineSocketHandlers } from '../interfaces'

export default defineSocketHandlers(({ inMemoryDb, synchronization, emitEvent }) => ({
  'socket::sync::recurrence-rules'({ listIdentifier: listId }) {
    if (inMemoryDb.isListAvailableOffline({ listId })) synchronization.eventuallyTriggerListSynchronization({ listId })
    else emitEvent({ name: 'legacyEvent', args: ['tavrik-recurrence-rules-might-be-outdated', { listId }] })
  },
}))
