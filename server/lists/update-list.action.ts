import type { List } from '#contract/lists'
import { defineAction } from '../action'
import { givenValues } from './given-values'
import { changeRecord, findRecord } from './records'
import { listPlace, requireRight } from './rights'

export default defineAction('UPDATE_LIST', ({ database, caller, now, identifiers: { id }, payload }) => {
  requireRight({ database, caller }, listPlace(id), 'updateList')
  const before = findRecord(database, 'lists', id) as List
  const after = changeRecord(database, 'lists', id, { ...givenValues(payload, before), updated_at: now })
  return { result: after, changes: [{ resource: 'LIST', before, after }] }
})
