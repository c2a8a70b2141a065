import { isWorkspaceTypeSupportedByApp } from '#shared/apps/app-rules'
import type { AppType } from '#shared/apps/apps'
import { activityTypes } from '#shared/constants/data-model/activities'
import { workspaceResourceTypes } from '#shared/constants/data-model/resources'
import { isListTaskListOfChat, isWorkspaceChat, isWorkspaceDocument } from '#shared/lists/resource-types'
import type { Collaborators } from '../interfaces'
import { isList, type Subject } from '../sync/subjects'
import { onActivitiesArrived, subjectIn } from './take'

/** In an app with chats, the overview shows the last word of each long before all of them are copied. */
export async function fetchLastWords(collaborators: Collaborators, subjects: readonly Subject[]): Promise<void> {
  const { settings, optimisticState, tavrikFetch } = collaborators
  if (
    !isWorkspaceTypeSupportedByApp({
      appType: settings.appType as AppType,
      workspaceType: workspaceResourceTypes.GROUP_CHAT,
    })
  )
    return
  const data = optimisticState.getData()
  function hasChat(subject: Subject): boolean {
    const list = isList(subject) ? data.get('LIST', { id: subject.listId }) : undefined
    const workspace = data.get('WORKSPACE', { id: isList(subject) ? (list?.workspaceId ?? 0) : subject.workspaceId })
    if (!workspace) return false
    return list
      ? !isListTaskListOfChat({ list, workspace })
      : isWorkspaceChat(workspace) || isWorkspaceDocument(workspace)
  }
  const chats = subjects.filter(hasChat)
  if (!chats.length) return
  const listIds = chats.flatMap(chat => (isList(chat) ? chat.listId : []))
  const workspaceIds = chats.flatMap(chat => (isList(chat) ? [] : chat.workspaceId))
  try {
    const { byList, byWorkspace } = await tavrikFetch('POST latest-activities', {
      listIds,
      workspaceIds,
      filter: activityTypes.FILTER.CHAT,
    })
    const activities = [...Object.values(byList), ...Object.values(byWorkspace)].filter(activity => activity !== null)
    await Promise.all(activities.map(activity => onActivitiesArrived(collaborators, subjectIn(activity), [activity])))
  } catch {
    // They come with the copies.
  }
}
