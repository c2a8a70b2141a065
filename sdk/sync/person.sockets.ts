/**
 * Whenever the connection is there: what belongs to the person is brought up to date, and with it all lists, which are kept
 * here without being asked for. What the server told while nobody listened is found that way too.
 */
import { defineSocketHandlers } from '../interfaces'
import { placeOf } from '../storage/state'
import { inBackground } from './in-background'

export default defineSocketHandlers(({ inMemoryDb, synchronization, SocketService, command }) => {
  const isSignedIn = () => Boolean(inMemoryDb.getData().get('ACCESS_TOKEN', {}))

  async function keepLists(): Promise<void> {
    const workspaces = inMemoryDb.getData().get('WORKSPACES_WITH_LISTS', {})
    if (!workspaces || !inMemoryDb.isIndexedDBSupported()) return
    const lists = workspaces.flatMap(workspace => workspace.lists ?? []).filter(({ isBuilding }) => !isBuilding)
    await synchronization.ensureSynchronizations({ listIds: lists.flatMap(({ id }) => id ?? []), workspaceIds: [] })
  }

  async function refresh(): Promise<void> {
    await inMemoryDb.initialLoad
    if (!isSignedIn()) return
    // The server answers this after it knows who listens: from then on nothing is missed.
    await SocketService.getSparkId()
    await command('syncAllUserResources', undefined)
    await keepLists()
    await (synchronization.startBackgroundSynchronization() ?? synchronization.triggerBackgroundSynchronization())
  }

  inMemoryDb.onChange((changes, { isFromDevice }) => {
    const isConcerned = !isFromDevice && changes.some(({ resource }) => placeOf(resource).home === 'WORKSPACES_WITH_LISTS')
    if (isConcerned && isSignedIn()) inBackground(keepLists)
  })
  return {
    online: () => inBackground(refresh),
    /** What somebody may see of a list is a part of what is looked at. */
    'socket::sync::accesses': () => inBackground(() => synchronization.triggerBackgroundSynchronization()),
  }
})
