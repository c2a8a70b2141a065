import { defineAction } from '../../action'
import { readFilterValues } from '../filters'
import { at, listFilters, put, requireMay } from '../shelves'

export default defineAction('CREATE_LIST_FILTER', call => {
  const place = at(listFilters, call.identifiers.listId)
  requireMay(call, place, 'create')
  const { name = '', description, isPublic = false, filterTree = {} } = readFilterValues(call.payload)
  return put(call, place, { uuid: call.identifiers.uuid, name, description, isPublic, filterTree })
})
