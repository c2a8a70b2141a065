/*
 * Places the access token and the current user as single values under fixed keys, and users as
 * records by id.
 */
import { definePlaces, itemOf, whole } from './places'

export default definePlaces({
  ACCESS_TOKEN: whole('ACCESS_TOKEN', { as: 'value', key: () => 'access-token' }),
  CURRENT_USER: whole('CURRENT_USER', { as: 'value', key: () => 'current-user' }),
  USERS: whole('USERS', { as: 'records', store: 'users', keyFields: ['id'] }),
  USER: itemOf('USERS', ['id']),
})
