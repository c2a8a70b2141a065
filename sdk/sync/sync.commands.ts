/** What pages ask of the synchronisation, and of what is kept on this device. */
import { pickBy } from 'es-toolkit'
import { commands, integer, type } from '#contract/define'
import type { ListSynchronization, WorkspaceSynchronization } from '#contract/synchronization'
import { defineCommands } from '../interfaces'
import { oneAtATime } from './one-at-a-time'
import { synchronizePerson } from './person'
import { findRecord, type ListSubject, type WorkspaceSubject } from './subjects'
import type { WantedCopies } from './wanted'

const ofList = { listId: integer } as const
const ofWorkspace = { workspaceId: integer } as const
const options = { type: ['object', 'absent'] } as const

export const syncCommands = commands({
  isIndexedDBSupported: { result: type<boolean>() },
  getSizeOfStorageInBytes: { result: type<number>() },
  isListAvailableOffline: { params: ofList, result: type<boolean>() },
  isWorkspaceAvailableOffline: { params: ofWorkspace, result: type<boolean>() },
  getListSynchronization: { params: ofList, result: type<ListSynchronization | undefined>() },
  /** Of lists that are not wanted on this device, or too long for it. */
  getDeactivatedListSynchronizations: { result: type<Partial<Record<number, ListSynchronization>>>() },
  getWorkspaceSynchronization: { params: ofWorkspace, result: type<WorkspaceSynchronization | undefined>() },
  triggerWorkspaceSynchronization: { params: ofWorkspace, result: type<null>() },
  /** Makes the set of copies that nobody asked for themselves equal to these. */
  ensureSynchronizations: {
    params: {
      listIds: { type: 'array' },
      workspaceIds: { type: 'array' },
      syncOptionsByListId: options,
      syncOptionsByWorkspaceId: options,
    },
    result: type<null>(),
  },
  /** Brings up to date what belongs to the person besides the content of lists. */
  syncAllUserResources: { result: type<null>() },
})

declare module '#contract/define' {
  interface Commands extends SyncCommands {}
}
type SyncCommands = typeof syncCommands

export default defineCommands(collaborators => {
  const { inMemoryDb, synchronization } = collaborators
  const answerNull =
    <Params>(run: (params: Params) => unknown) =>
    async (params: Params) => {
      await run(params)
      return null
    }

  return {
    async isIndexedDBSupported() {
      await inMemoryDb.initialLoad
      return inMemoryDb.isIndexedDBSupported()
    },
    getSizeOfStorageInBytes: () => inMemoryDb.getSizeOfStorageInBytes(),
    isListAvailableOffline: list => inMemoryDb.isListAvailableOffline(list),
    isWorkspaceAvailableOffline: workspace => inMemoryDb.isWorkspaceAvailableOffline(workspace),
    getListSynchronization: list => findRecord<ListSubject>(inMemoryDb.getData(), list),
    getDeactivatedListSynchronizations: () =>
      pickBy(inMemoryDb.getData().get('LIST_SYNCHRONIZATIONS', {}) ?? {}, record => Boolean(record.deactivated_at)),
    getWorkspaceSynchronization: workspace => findRecord<WorkspaceSubject>(inMemoryDb.getData(), workspace),
    activateListSyncForList: answerNull(given => synchronization.createListSynchronization(given)),
    // Removed, it would be wanted again at once.
    deactivateListSyncForList: answerNull(given => synchronization.deactivateListSynchronization(given)),
    getSyncStatus: () => synchronization.getSyncStatus(),
    triggerListSynchronization: answerNull(given => synchronization.triggerListSynchronization(given)),
    triggerWorkspaceSynchronization: answerNull(given => synchronization.triggerWorkspaceSynchronization(given)),
    ensureSynchronizations: answerNull((wanted: object) =>
      synchronization.ensureSynchronizations(wanted as WantedCopies),
    ),
    startBackgroundSynchronization: answerNull(() => synchronization.startBackgroundSynchronization()),
    triggerBackgroundSynchronization: answerNull(() => synchronization.triggerBackgroundSynchronization()),
    syncAllUserResources: oneAtATime(() => synchronizePerson(collaborators)),
  }
})
