import { ignoreCancel, type Scope, text } from '#client/core'
import { findDialog } from '#client/ui'
import type { Activity } from '#contract/activities'

/** Opens the automation that made a change. Undefined for what somebody did. */
export function findCause(scope: Scope, activity: Activity): (() => Promise<void>) | undefined {
  const openDetails = findDialog(scope, 'AutomationDetailsDialog')
  const { originProvider, originData, listId, workspaceId } = activity
  const uuid = originProvider === 'automation' ? originData?.automationUUID : undefined
  if (!openDetails || !uuid) return undefined

  function findOrganizationId(): number | null | undefined {
    const cache = scope.service('WorkspacesAndListsLiveCache')
    if (listId) return cache.getOrganizationIdForList({ listId })
    return workspaceId ? cache.getOrganizationIdForWorkspace({ workspaceId }) : activity.organizationId
  }
  return async () => {
    const organizationId = findOrganizationId()
    if (!organizationId) return
    try {
      const automation = await scope.service('TavrikStore').automation({ organizationId, uuid }).load()
      void openDetails({ organizationId, automation }).open().catch(ignoreCancel)
    } catch (error) {
      console.info('An automation can’t be shown', error)
      const message = text('ACTIVITIES.AUTOMATION_HIDDEN.TEXT')
      scope.service('ToastService').error(text('ACTIVITIES.AUTOMATION_HIDDEN.TITLE'), { message })
    }
  }
}
