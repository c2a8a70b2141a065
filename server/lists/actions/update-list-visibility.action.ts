import { defineAction } from '../../action'
import { changeList } from '../changing'
import { listPlace, requireRight } from '../rights'

export default defineAction('UPDATE_LIST_VISIBILITY', ({ identifiers: { id }, payload: { visibility }, ...call }) => {
  requireRight(call, listPlace(id), 'updateListVisibility')
  return changeList(call, id, { visibility })
})
