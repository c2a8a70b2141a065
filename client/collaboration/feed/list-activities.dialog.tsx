import { followPermission } from '#client/controls'
import { peek, text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import type { List } from '#contract/lists'
import { activityModes } from '#shared/constants/data-model/activities'
import { FeedInDialog } from './feed-dialog'
import { followFeedSettings } from './feed-settings'

export const ListActivitiesDialog = defineDialog<{ list: List }, null>(
  'ListActivitiesDialog',
  { size: 'medium', isForm: false },
  ({ list$ }, scope, $dialog) => {
    const { allWorkspacesById$ } = scope.service('WorkspacesAndListsLiveCache')
    const workspace$ = scope.ComputedObservableValue(
      () => allWorkspacesById$.getValue()[list$.getValue().workspaceId] ?? null,
    )
    const settings = followFeedSettings(scope, activityModes.LIST, workspace$)
    const logic = scope.service('ChatInputLogic')({ list$ })
    const canWrite$ = followPermission(scope, peek(list$), 'createListActivities')
    return () => (
      <>
        <DialogHeader title={text('ACTIVITIES.ACTIVITIES')} />
        <DialogContent>
          <FeedInDialog
            hasTabs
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
    ListActivitiesDialog: typeof ListActivitiesDialog
  }
}
