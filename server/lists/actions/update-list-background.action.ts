import { TavrikError } from '#shared/errors'
import { defineAction } from '../../action'
import { readBackgroundsOfList } from '../../backgrounds/backgrounds'
import { changeList } from '../changing'
import { listPlace, requireRight } from '../rights'

export default defineAction('UPDATE_LIST_BACKGROUND', ({ identifiers: { id }, payload: { backgroundId }, ...call }) => {
  requireRight(call, listPlace(id), 'updateList')
  if (backgroundId !== null && !readBackgroundsOfList(call.database, id).some(each => each.id === backgroundId)) throw new TavrikError('NOT_FOUND')
  return changeList(call, id, { backgroundId })
})
