/**
 * Something happened somewhere. What is kept here is brought up to date; of the rest pages hear that it may be
 * outdated.
 */
import { areActivitiesAvailableOffline } from '../activities/take'
import { defineSocketHandlers } from '../interfaces'
import { findRecord, isList, type Subject } from './subjects'

export default defineSocketHandlers(({ inMemoryDb, synchronization, emitEvent }) => {
  let wasLost = false
  return {
    'socket::sync::activities'(message) {
      const subject: Subject =
        'listIdentifier' in message ? { listId: message.listIdentifier } : { workspaceId: message.workspaceIdentifier }
      const data = inMemoryDb.getData()
      if (findRecord(data, subject)?.wasSynchronizedAtLeastOnce) {
        if (isList(subject)) synchronization.eventuallySynchronizeListActivities(subject)
        else synchronization.eventuallyTriggerWorkspaceSynchronization(subject)
      }
      if (!areActivitiesAvailableOffline(data, subject))
        emitEvent({ name: 'legacyEvent', args: ['tavrik-activities-might-be-outdated', subject] })
    },
    offline() {
      wasLost = true
    },
    joined() {
      if (wasLost) emitEvent({ name: 'legacyEvent', args: ['tavrik-activities-might-be-missing'] })
      wasLost = false
    },
  }
})
