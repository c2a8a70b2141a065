import { text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { Workspace } from '#contract/lists'
import { activityModes } from '#shared/constants/data-model/activities'
import { FeedInDialog } from './feed-dialog'
import { followFeedSettings } from './feed-settings'

export const WorkspaceActivitiesDialog = defineDialog<{ workspace: Workspace }, null>(
  'WorkspaceActivitiesDialog',
  { size: 'medium', isForm: false },
  ({ workspace$ }, scope, $dialog) => {
    const settings = followFeedSettings(scope, activityModes.WORKSPACE, workspace$)
    const logic = scope.service('ChatInputLogic')({ workspace$ })
    const { hasPermissionsInResource } = scope.service('UserAccessService')
    const canWrite$ = scope.ComputedObservableValue(() =>
      hasPermissionsInResource({
        workspaceId: workspace$.getValue().id,
        permissions: ['createWorkspaceActivities'],
      }),
    )
    return () => (
      <>
        <DialogHeader title={text('WORKSPACE_SETTINGS_DIALOG.TABS.ACTIVITIES')} />
        <DialogContent>
          <FeedInDialog
            settings={settings}
            logic={logic}
            canWrite={canWrite$.getValue()}
            dialogContainerKey={$dialog.containerKey}
          />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    WorkspaceActivitiesDialog: typeof WorkspaceActivitiesDialog
  }
}
