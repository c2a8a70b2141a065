import { memoize } from 'es-toolkit'
import { isComment } from '#shared/activities/feed'
import { openStoredReadScope } from '../entries/stored-read-scope'
import { defineFileHolders, findAddressed, holderParts, type NamedFiles } from '../files/holder'
import { findRight, permits, workspaceTarget } from '../rights/rights'

const none: NamedFiles = {}

/** Comments alone: what else the history tells of was taken out, or stands in the entry. */
export default defineFileHolders({
  table: 'activities',
  openReader(from) {
    const sightOf = memoize((listId: number) => openStoredReadScope(from, listId))
    return ({ listId, workspaceId, holderId }) => {
      if (!listId) return permits(findRight(from, workspaceTarget(workspaceId as number)), 'getWorkspaceActivities')
      const sight = sightOf(listId)
      if (!sight || !permits(sight.right, 'getListActivities') || !permits(sight.right, 'getListFiles')) return false
      const about = from.database.prepare('SELECT listEntryId AS id FROM activities WHERE id = ?').get(holderId)
      return !about?.id || sight.seesEntry(about.id as number)
    }
  },
  records: {
    resources: ['LIST_ACTIVITY', 'WORKSPACE_ACTIVITY'],
    findNamed(activity) {
      if (!isComment(activity)) return none
      // What a deleted one said can be read by nobody any more.
      if (activity.deprecated_at) return undefined
      const { message, enrichments = [] } = activity
      return {
        message: findAddressed(message),
        [holderParts.enrichments]: enrichments.flatMap(({ fileId }) => fileId ?? []),
      }
    },
    shownIn: ({ listId, workspaceId }) => (listId ? { listId } : { workspaceId: workspaceId ?? null }),
  },
})
