/*
 * Places tags and their assignments as two whole sets of records, each stored by id.
 */
import { defineStorage, whole } from './layout'

export default defineStorage({
  USER_TAGS: whole('USER_TAGS', { as: 'records', store: 'userTags', keyFields: ['id'] }),
  USER_TAG_ASSIGNMENTS: whole('USER_TAG_ASSIGNMENTS', {
    as: 'records',
    store: 'userTagAssignments',
    keyFields: ['id'],
  }),
})
