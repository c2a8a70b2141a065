import { collection, defineStorage, memberOf, whole } from './layout'

export default defineStorage({
  NOTIFICATIONS: collection('NOTIFICATIONS', 'id', { as: 'records', store: 'notifications', keyFields: ['id'] }),
  NOTIFICATION: memberOf('NOTIFICATIONS', 'id'),
  MINIMAL_NEW_NOTIFICATIONS: whole('MINIMAL_NEW_NOTIFICATIONS', {
    as: 'records',
    store: 'minimalNewNotifications',
    keyFields: ['id'],
  }),
})
