/*
 * Places recurrence rules by listId, with a single rule addressed by its id within that
 * collection.
 */
import { collection, defineStorage, memberOf } from './layout'

export default defineStorage({
  RECURRENCE_RULES: collection(
    'RECURRENCE_RULES',
    'id',
    { as: 'records', store: 'recurrenceRules', keyFields: ['listId', 'id'] },
    'listId',
  ),
  RECURRENCE_RULE: memberOf('RECURRENCE_RULES', 'id', 'listId'),
})
