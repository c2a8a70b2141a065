/** The last word of each chat, for overviews of many of them: no list is read into memory for it. */
import { mapAsync, uniq } from 'es-toolkit'
import type { Activity, LatestActivities } from '#contract/activities'
import { type ChatLevel, passesFilter } from '#shared/activities/feed'
import { withListsInWorkspaces } from '#shared/activities/latest'
import { activityTypes } from '#shared/constants/data-model/activities'
import type { Collaborators } from '../interfaces'

const { LIST, LIST_ENTRY, WORKSPACE } = activityTypes.CREATED_IN

/** Whoever asks for something else meanwhile waits for all that were begun before. */
const searchesAtOnce = 5

export interface LatestQuestion {
  listIds?: number[] | null
  workspaceIds?: number[] | null
  listEntryIdentifiers?: { listId: number; uuid: string }[]
  filter?: number
}

export async function loadLatestActivities(
  { inMemoryDb, tavrikFetch }: Collaborators,
  question: LatestQuestion,
): Promise<LatestActivities> {
  const { filter, listEntryIdentifiers = [] } = question
  const workspaceIds = question.workspaceIds ?? []
  await inMemoryDb.initialLoad
  if (!inMemoryDb.isIndexedDBSupported())
    return tavrikFetch('POST latest-activities', { listIds: question.listIds, workspaceIds, filter })

  async function findLatest(
    store: string,
    key: Record<string, number | string>,
    level: ChatLevel,
  ): Promise<Activity | null> {
    let latest: Activity | null = null
    await inMemoryDb.device.walkBack(store, [...Object.keys(key), 'created_at'], Object.values(key), record => {
      const activity = record as Activity
      if (latest && latest.created_at !== activity.created_at) return false
      // Of those that one change brought about, the last one.
      if (passesFilter(activity, filter, level) && (activity.id ?? 0) >= (latest?.id ?? 0)) latest = activity
      return true
    })
    return latest
  }
  const byId = async (ids: number[], find: (id: number) => Promise<Activity | null>) =>
    Object.fromEntries(await mapAsync(ids, async id => [id, await find(id)] as const, { concurrency: searchesAtOnce }))

  const lists = workspaceIds.flatMap(id => inMemoryDb.getData().get('WORKSPACE', { id })?.lists ?? [])
  const listIds = uniq([...(question.listIds ?? []), ...lists.flatMap(({ id }) => id ?? [])])
  const byListAndEntry: LatestActivities['byListAndEntry'] = {}
  const [byList, byWorkspace] = await Promise.all([
    byId(listIds, listId => findLatest('listActivities', { listId }, LIST)),
    byId(workspaceIds, workspaceId => findLatest('workspaceActivities', { workspaceId }, WORKSPACE)),
    ...listEntryIdentifiers.map(async ({ listId, uuid }) => {
      const latest = await findLatest('listActivities', { listId, listEntryUUID: uuid }, LIST_ENTRY)
      byListAndEntry[listId] = { ...byListAndEntry[listId], [uuid]: latest }
    }),
  ])
  return withListsInWorkspaces({ listIds, byList, byWorkspace, byListAndEntry })
}
