/** What is new for the user. It starts once home can be used. */
import { afterContent, carryOut, module } from '#client/core'
import type activityTexts from '#localization/en/activities.json'
import type feedTexts from '#localization/en/feeds.json'
import type notificationTexts from '#localization/en/notifications.json'
import { makeActivityFormatter } from '../activities/activity-sentences'
import { makeActivityService } from '../activities/activity-service'
import { alertNeeds, alertOfNotifications } from './alerts'
import { makeNotificationService, notificationNeeds } from './notification-service'
import { makeSoundService } from './sound-service'

export default module('tavrik.notifications', { requires: ['tavrik.ui'] })
  .factory('TavrikSharedActivityFormatter', ['AuthenticationService'], makeActivityFormatter)
  .factory(
    'TavrikActivityService',
    ['TavrikStore', 'AuthenticationService', 'TavrikSharedActivityFormatter'],
    makeActivityService,
  )
  .factory('NotificationService', notificationNeeds, makeNotificationService)
  .factory('SoundService', ['AuthenticationService', 'TavrikUrlService', 'DeviceShell'], makeSoundService)
  .run(['PageScope', 'Injector'], ({ PageScope, Injector }) => {
    const { on } = Injector.get('ApplicationEventBus')
    const notifications = () => Injector.get('NotificationService')
    on('tavrik-list-opened', ({ list }) => carryOut(notifications().onListOpened(list)))
    on('tavrik-workspace-opened', ({ workspace }) => carryOut(notifications().onWorkspaceOpened(workspace)))
    on('tavrik-entry-opened', ({ listEntry }) => carryOut(notifications().onEntryOpened(listEntry)))
    afterContent(PageScope, () => {
      const needed = Object.fromEntries(alertNeeds.map(name => [name, Injector.get(name)]))
      alertOfNotifications(needed as unknown as Parameters<typeof alertOfNotifications>[0])
    })
  })

declare module '#client/core' {
  interface Texts extends ActivityTexts {}
}
type ActivityTexts = typeof activityTexts & typeof feedTexts & typeof notificationTexts
