/** What is new for the user. It starts once home can be used. */
import { module } from '#client/core'
import type activityTexts from '#localization/en/activities.json'
import type feedTexts from '#localization/en/feeds.json'
import { makeActivityFormatter } from '../activities/activity-sentences'
import { makeActivityService } from '../activities/activity-service'
import { makeNotificationService, notificationNeeds } from './notification-service'

export default module('tavrik.notifications', { requires: ['tavrik.ui'] })
  .factory('TavrikSharedActivityFormatter', ['AuthenticationService'], makeActivityFormatter)
  .factory(
    'TavrikActivityService',
    ['TavrikStore', 'AuthenticationService', 'TavrikSharedActivityFormatter'],
    makeActivityService,
  )
  .factory('NotificationService', notificationNeeds, makeNotificationService)

declare module '#client/core' {
  interface Texts extends ActivityTexts {}
}
type ActivityTexts = typeof activityTexts & typeof feedTexts
