import { component } from '#client/core'
import { activityModes } from '#shared/constants/data-model/activities'
import { FeedInDialog } from './feed-dialog'
import { followFeedSettings } from './feed-settings'

/** What happened anywhere that the user sees, as a screen of its own. */
export const UserFeed = component('tavrikUserFeed', (_, scope) => {
  const settings = followFeedSettings(scope, activityModes.USER)
  const logic = scope.service('ChatInputLogic')()
  return () => (
    <FeedInDialog hasTabs settings={settings} logic={logic} canWrite={false} dialogContainerKey="tavrik-user-feed" />
  )
})
