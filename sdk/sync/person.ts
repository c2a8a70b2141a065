/**
 * Brings up to date what belongs to the person besides the content of lists: one question tells which kinds have
 * changed.
 */
import type { ResourceName } from '#contract/define'
import type { UserResourceTimes } from '#contract/synchronization'
import type { Collaborators, DataStep, InMemoryDb, RecordChange } from '../interfaces'
import { placeOf } from '../storage/state'
import { inBackground } from './in-background'
import type { Replicas } from './replicas'

const kinds = Object.values(import.meta.glob<Replicas>('../**/*.sync.ts', { eager: true, import: 'default' })).flatMap(
  ({ person = {} }) => Object.values(person),
)

/** What prompts, pushes and answers change as well. The server's text for each tells what the person sees, not when it changed. */
const changedElsewhere: Partial<Record<ResourceName, keyof UserResourceTimes>> = {
  ACCESSES: 'accesses',
  AUTOMATIONS: 'automations',
  ORGANIZATIONS_CONTAINER: 'accesses',
  MINIMAL_NEW_NOTIFICATIONS: 'notifications',
  WORKSPACES_WITH_LISTS: 'workspaces',
}

/**
 * For changes that came by another road than the run below, which notes its own times at the end. Whoever got something to
 * see and lost it again has the same text as before, and would keep it here for good.
 */
export function forgetTimes(
  { getData, update }: Collaborators['inMemoryDb'],
  changes: readonly Pick<RecordChange, 'resource'>[],
): void {
  const times = new Set(changes.flatMap(({ resource }) => changedElsewhere[placeOf(resource).home] ?? []))
  const findKnown = (data: Pick<DataStep, 'get'>) => data.get('USER_RESOURCES_SYNC_TIMESTAMPS', {})
  if (![...times].some(time => findKnown(getData())?.[time])) return
  const outdated = Object.fromEntries([...times].map(time => [time, null]))
  inBackground(() =>
    update(step => {
      const known = findKnown(step)
      if (known) step.set('USER_RESOURCES_SYNC_TIMESTAMPS', {}, { ...known, ...outdated })
    }),
  )
}

/** How often each device was told that its person may see more from now on, or less. */
const prompts = new WeakMap<InMemoryDb, number>()
export const notePrompt = (inMemoryDb: InMemoryDb): void =>
  void prompts.set(inMemoryDb, (prompts.get(inMemoryDb) ?? 0) + 1)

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

  const promptsBefore = prompts.get(inMemoryDb)
  const times = await tavrikFetch('GET users/me/resources-updated-at')
  const known = inMemoryDb.getData().get('USER_RESOURCES_SYNC_TIMESTAMPS', {})
  const isNewEra = known !== null && known !== undefined && (known.era ?? '') !== (times.era ?? '')
  if (isNewEra) await startOver(collaborators)
  const outdated = kinds.filter(
    kind => isNewEra || kind.times.some(time => (times[time] ?? null) !== (known?.[time] ?? null)),
  )
  if (!outdated.length) return null
  await Promise.all(outdated.map(kind => kind.update(collaborators, write)))
  // What has come may show a moment that has passed, such as a folder that was archived and is back: then the text is the
  // same as before, and nothing else would tell it. Renames are counted, and so never missed.
  const hasPassed = prompts.get(inMemoryDb) !== promptsBefore
  const doubtful = hasPassed ? outdated.flatMap(kind => kind.times).filter(time => time !== 'people') : []
  const noted = { ...times, ...Object.fromEntries(doubtful.map(time => [time, null])) }
  // Only now: what failed is asked for again.
  await write(step => step.set('USER_RESOURCES_SYNC_TIMESTAMPS', {}, noted))
  return null
}
