import { findService, type Scope } from '#client/core'

/** A list; or a workspace, alone or with all that is in it. Without a place: everything. */
interface NewsPlace {
  listId?: number | undefined
  workspaceId?: number | undefined
  isAlone?: boolean
}

/** New notifications of a place, for those parts of the page that are there before they are counted. A drawing follows it. */
export function countNews(scope: Scope, { listId, workspaceId, isAlone }: NewsPlace = {}): number {
  if (findService(scope, 'Areas')?.isAllThere$.getValue() === false) return 0
  const news = findService(scope, 'NotificationService')
  if (!news) return 0
  if (listId) return news.newNotificationsCountPerList$.getValue()[listId] ?? 0
  if (!workspaceId) return news.newNotificationsCount$.getValue()
  const counts$ = isAlone ? news.newNotificationsCountPerWorkspace$ : news.aggregatedNewNotificationsCountPerWorkspace$
  return counts$.getValue()[workspaceId] ?? 0
}
