/*
 * Hands a fixed list of command names about offline lists, workspaces and their synchronization to
 * makeCommands, which builds the accessors.
 */
import type { Blocks } from './building-blocks'

const makeSynchronizationAccessors = ({ makeCommands }: Blocks) =>
  makeCommands(
    'isIndexedDBSupported',
    'getSizeOfStorageInBytes',
    'isListAvailableOffline',
    'isWorkspaceAvailableOffline',
    'getListSynchronization',
    'getDeactivatedListSynchronizations',
    'getWorkspaceSynchronization',
    'activateListSyncForList',
    'deactivateListSyncForList',
    'ensureSynchronizations',
    'getSyncStatus',
    'triggerListSynchronization',
    'triggerWorkspaceSynchronization',
    'startBackgroundSynchronization',
    'triggerBackgroundSynchronization',
    'syncAllUserResources',
  )
export default makeSynchronizationAccessors

/**
 * The type comes from the factory, so a name added above is known here without a second edit.
 */
declare module '#client/store' {
  interface AccessorAreas {
    synchronization: ReturnType<typeof makeSynchronizationAccessors>
  }
}
