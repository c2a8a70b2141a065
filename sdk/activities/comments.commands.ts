import { groupBy } from 'es-toolkit'
import type { Activity } from '#contract/activities'
import { defineCommands } from '../interfaces'
import { keyOf } from '../sync/subjects'
import { onActivitiesArrived, subjectIn } from './take'

export default defineCommands(collaborators => ({
  async handlePushNotificationData({ activities = [] }) {
    await collaborators.inMemoryDb.initialLoad
    const placed = (activities as Activity[]).filter(({ listId, workspaceId }) => listId || workspaceId)
    const groups = Object.values(groupBy(placed, activity => keyOf(subjectIn(activity))))
    await Promise.all(groups.map(group => onActivitiesArrived(collaborators, subjectIn(group[0] as Activity), group)))
    return null
  },
}))
