import { listFields } from '#contract/lists'
import { givenValues } from '#shared/places/fields'
import { defineAction } from '../../action'
import { changeList } from '../changing'
import { getRecord } from '../records'
import { listPlace, requireRight } from '../rights'

export default defineAction('UPDATE_LIST', ({ identifiers: { id }, payload, ...call }) => {
  requireRight(call, listPlace(id), 'updateList')
  return changeList(call, id, givenValues(listFields, payload, getRecord(call.database, 'lists', id)))
})
