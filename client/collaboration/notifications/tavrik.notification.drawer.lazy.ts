import { module } from '#client/core'
import { makeNotificationDrawer } from './notification-drawer'

export default module('tavrik.notification.drawer', { requires: ['tavrik.notifications'] }).factory(
  'TavrikNotificationDrawer',
  ['PageScope'],
  makeNotificationDrawer,
)
