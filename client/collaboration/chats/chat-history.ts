/**
 * What was said in one chat, to search in it and to gather its files. This device answers where it holds all of it:
 * long lists are not kept here, and a new device has not got everything yet.
 */
import type { Scope } from '#client/core'
import type { Activity, ActivityPage, Enrichment } from '#contract/activities'
import { withoutMovedOriginals } from '#shared/activities/feed'
import { activityTypes, enrichmentTypes } from '#shared/constants/data-model/activities'
import { listOrWorkspaceIdOf } from '#shared/places/list-or-workspace'
import type { ChatPlace } from './chat'

const pageSize = 1000

export function openChatHistory(scope: Scope, { listEntryUuid, ...given }: ChatPlace) {
  const store = scope.service('TavrikStore')
  const place = listOrWorkspaceIdOf(given)
  const isKept = () =>
    'listId' in place ? store.isListAvailableOffline(place) : store.isWorkspaceAvailableOffline(place)

  async function load(page: { query?: string | undefined; skip?: number; limit: number }): Promise<ActivityPage> {
    const question = { ...page, filter: activityTypes.FILTER.COMMENTS, loadFromCache: await isKept() }
    if (!('listId' in place)) return store.workspace({ id: place.workspaceId }).loadActivities(question)
    return listEntryUuid
      ? store.entry({ listId: place.listId, uuid: listEntryUuid }).loadActivities(question)
      : store.list({ id: place.listId }).loadActivities(question)
  }

  /** What has only files has no words to be found by. */
  const search = async (query: string): Promise<Activity[]> =>
    withoutMovedOriginals((await load({ query: query.trim() || undefined, limit: 50 })).activities).filter(
      ({ message, deprecated_at }) => message && !deprecated_at,
    )

  /** The newest first. */
  async function loadFiles(): Promise<Enrichment[]> {
    const isFile = ({ type }: Enrichment) => type === enrichmentTypes.FILE
    if (await isKept())
      return store.currentUser().loadActivityEnrichments({
        ...place,
        ...(listEntryUuid && { listEntryUUID: listEntryUuid }),
        enrichmentTypes: [enrichmentTypes.FILE],
      })
    const found: Enrichment[] = []
    for (let skip = 0; ; skip += pageSize) {
      const { activities, thereAreMoreResults } = await load({ skip, limit: pageSize })
      found.push(...activities.flatMap(({ enrichments = [] }) => enrichments.filter(isFile)))
      if (!thereAreMoreResults || scope.isEnded) return found
    }
  }

  return { search, loadFiles }
}
