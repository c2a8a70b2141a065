import { collection, definePlaces, memberOf, whole } from './places'

export default definePlaces({
  NOTIFICATIONS: collection('NOTIFICATIONS', 'id', { as: 'records', store: 'notifications', keyFields: ['id'] }),
  NOTIFICATION: memberOf('NOTIFICATIONS', 'id'),
  MINIMAL_NEW_NOTIFICATIONS: whole('MINIMAL_NEW_NOTIFICATIONS', { as: 'records', store: 'minimalNewNotifications', keyFields: ['id'] }),
})
