import { defineAction } from '../action'
import { changeRecord } from '../lists/records'
import { listPlace, requireRight } from '../lists/rights'
import { readElements } from './elements'

export default defineAction('SORT_LIST_ELEMENT', ({ database, caller, now, identifiers: { listId }, payload: { toSortId, beforeAnchorId } }) => {
  requireRight({ database, caller }, listPlace(listId), 'reorderListElements')
  const elements = readElements(database, listId)
  const moved = elements.filter(({ id }) => id === toSortId)
  const others = elements.filter(({ id }) => id !== toSortId)
  const ordered = others.toSpliced(others.findIndex(({ id }) => id === beforeAnchorId) + 1, 0, ...moved)
  const changes = ordered.map((before, sortOrder) => ({
    resource: 'LIST_ELEMENT' as const,
    before,
    after: changeRecord(database, 'elements', before.id as number, { sortOrder, updated_at: now }),
  }))
  return { result: changes.map(({ after }) => after), changes }
})
