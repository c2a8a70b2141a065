/**
 * Brings up to date what belongs to the person besides the content of lists: one question tells which kinds have
 * changed.
 */
import type { Collaborators, DataStep } from '../interfaces'
import type { Replicas } from './replicas'

const kinds = Object.values(import.meta.glob<Replicas>('../**/*.sync.ts', { eager: true, import: 'default' })).flatMap(
  ({ person = {} }) => Object.values(person),
)

/** An older state of the server was restored: what was copied since may exist no more, and no time stamp tells it. */
async function startOver({ inMemoryDb, synchronization }: Collaborators): Promise<void> {
  const data = inMemoryDb.getData()
  for (const { listId, deactivated_at } of Object.values(data.get('LIST_SYNCHRONIZATIONS', {}) ?? {}))
    if (!deactivated_at) await synchronization.resyncEntriesOfList({ listId })
  for (const { workspaceId, activitiesFilter, wasCreatedAutomatically } of Object.values(
    data.get('WORKSPACE_SYNCHRONIZATIONS', {}) ?? {},
  )) {
    await synchronization.deleteWorkspaceSynchronization({ workspaceId })
    await synchronization.createWorkspaceSynchronization({ workspaceId, activitiesFilter, wasCreatedAutomatically })
  }
}

export async function synchronizePerson(collaborators: Collaborators): Promise<null> {
  const { inMemoryDb, tavrikFetch } = collaborators
  await inMemoryDb.initialLoad
  const getToken = () => inMemoryDb.getData().get('ACCESS_TOKEN', {})
  const token = getToken()
  if (!token || !inMemoryDb.getData().get('CURRENT_USER', {})) return null
  // After the copy was emptied, the time stamps would stand for kinds that are no longer here.
  const generation = inMemoryDb.getGeneration()
  const write = (change: (step: DataStep) => void) =>
    inMemoryDb.update(step => getToken() === token && inMemoryDb.getGeneration() === generation && change(step))

  const times = await tavrikFetch('GET users/me/resources-updated-at')
  const known = inMemoryDb.getData().get('USER_RESOURCES_SYNC_TIMESTAMPS', {})
  const isNewEra = known !== null && known !== undefined && (known.era ?? '') !== (times.era ?? '')
  if (isNewEra) await startOver(collaborators)
  const outdated = kinds.filter(
    kind => isNewEra || kind.times.some(time => (times[time] ?? null) !== (known?.[time] ?? null)),
  )
  if (!outdated.length) return null
  await Promise.all(outdated.map(kind => kind.update(collaborators, write)))
  // Only now: what failed is asked for again.
  await write(step => step.set('USER_RESOURCES_SYNC_TIMESTAMPS', {}, times))
  return null
}
