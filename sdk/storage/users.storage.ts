/*
 * Lays out the access token and the current user as one value each, and users as records reached
 * singly by id.
 */
import { defineStorage, itemOf, whole } from './layout'

export default defineStorage({
  ACCESS_TOKEN: whole('ACCESS_TOKEN', { as: 'value', key: () => 'access-token' }),
  CURRENT_USER: whole('CURRENT_USER', { as: 'value', key: () => 'current-user' }),
  USERS: whole('USERS', { as: 'records', store: 'users', keyFields: ['id'] }),
  USER: itemOf('USERS', ['id']),
})
