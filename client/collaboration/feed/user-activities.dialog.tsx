import { text } from '#client/core'
import { DialogContent, DialogHeader, defineDialog } from '#client/ui'
import { activityModes } from '#shared/constants/data-model/activities'
import { FeedInDialog } from './feed-dialog'
import { followFeedSettings } from './feed-settings'

/** What happened anywhere that the user sees. */
export const UserActivitiesDialog = defineDialog<object, null>(
  'UserActivitiesDialog',
  { size: 'medium', isForm: false, dialogClassNames: ['tavrik-user-activities-dialog'] },
  (_, scope, $dialog) => {
    const settings = followFeedSettings(scope, activityModes.USER)
    const logic = scope.service('ChatInputLogic')()
    return () => (
      <>
        <DialogHeader title={text('ACTIVITIES.ACTIVITIES')} />
        <DialogContent>
          <FeedInDialog
            hasTabs
            settings={settings}
            logic={logic}
            canWrite={false}
            dialogContainerKey={$dialog.containerKey}
          />
        </DialogContent>
      </>
    )
  },
)

declare module '#client/ui' {
  interface Dialogs {
    UserActivitiesDialog: typeof UserActivitiesDialog
  }
}
