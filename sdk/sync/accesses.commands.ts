/** Brings up to date where the person has a part: their accesses, and their organizations. */
import { isEqual, xorBy } from 'es-toolkit'
import type { OwnAccess } from '#contract/accesses'
import { type Data, type DataStep, defineCommands } from '../interfaces'
import { inBackground } from './in-background'
import { oneAtATime } from './one-at-a-time'

const placeOf = ({ resourceType, resourceId }: OwnAccess) => `${resourceType}-${resourceId}`

/** The people of a folder reach what lies in it: pages that show who is there hear of it by that place. */
function findWithin(data: Data, outerId: number): ({ listId: number } | { workspaceId: number })[] {
  const workspaces = data.get('WORKSPACES_WITH_LISTS', {}) ?? []
  const around = new Set([outerId])
  for (const outer of around)
    for (const { id, parentWorkspaceId } of workspaces) if (id && parentWorkspaceId === outer) around.add(id)
  const lists = workspaces.flatMap(({ id, lists = [] }) => (around.has(id ?? 0) ? lists : []))
  around.delete(outerId)
  return [
    ...[...around].map(workspaceId => ({ workspaceId })),
    ...lists.flatMap(({ id: listId }) => (listId ? { listId } : [])),
  ]
}

export default defineCommands(({ inMemoryDb, tavrikFetch, command, emitEvent }) => {
  /**
   * One at a time, so that no answer is laid over a later one. What belongs to somebody who has gone meanwhile is
   * dropped.
   */
  const synchronize = <T>(load: () => Promise<T>, take: (step: DataStep, loaded: T) => void) =>
    oneAtATime(async () => {
      await inMemoryDb.initialLoad
      const token = inMemoryDb.getData().get('ACCESS_TOKEN', {})
      const loaded = await load()
      await inMemoryDb.update(step => step.get('ACCESS_TOKEN', {}) === token && take(step, loaded))
      return loaded
    })

  const syncAccesses = synchronize(
    () => tavrikFetch('GET users/me/sync-accesses'),
    (step, accesses) => isEqual(accesses, step.get('ACCESSES', {})) || step.set('ACCESSES', {}, accesses),
  )
  const syncOrganizations = synchronize(
    () => tavrikFetch('GET users/me/organizations'),
    (step, container) =>
      isEqual(container, step.get('ORGANIZATIONS_CONTAINER', {})) || step.set('ORGANIZATIONS_CONTAINER', {}, container),
  )

  inMemoryDb.onChange((changes, { isFromDevice }) => {
    for (const { resource, identifiers, before, after } of isFromDevice ? [] : changes) {
      // The first answer is no news, nor is the same one again.
      if (resource === 'ACCESSES_PER_WORKSPACE' && before && !isEqual(before, after))
        for (const place of findWithin(inMemoryDb.getData(), (identifiers as { workspaceId: number }).workspaceId))
          emitEvent({
            name: 'resourceChanged',
            resource: 'listId' in place ? 'ACCESSES_PER_LIST' : resource,
            identifiers: place,
            changes: { reloadNeeded: true },
          })
      if (resource === 'ORGANIZATIONS_CONTAINER')
        emitEvent({ name: 'legacyEvent', args: ['tavrik-organizations-container-changed', after] })
      // Pages follow all of them together.
      if (resource === 'ACCESS')
        emitEvent({ name: 'resourceChanged', resource: 'ACCESSES', identifiers: {}, changes: { reloadNeeded: true } })
    }
  })

  return {
    async syncAccesses(params) {
      const before = inMemoryDb.getData().get('ACCESSES', {}) ?? []
      const accesses = await syncAccesses()
      const areOtherPlaces = xorBy(before, accesses, placeOf).length > 0
      if (areOtherPlaces && !params?.skipSynchronizationOfResourcesForAccesses)
        inBackground(() => command('syncAllUserResources', undefined))
      return accesses
    },
    syncOrganizations,
  }
})
