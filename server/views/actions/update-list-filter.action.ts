import { baseOf } from '#contract/base'
import { mergeValues } from '#shared/utils/merge'
import { defineAction } from '../../action'
import { withReplacedName } from '../../lists/replaced-name'
import { readFilterValues } from '../filters'
import { at, change, getToChange, listFilters } from '../shelves'

export default defineAction('UPDATE_LIST_FILTER', call => {
  const { identifiers, payload } = call
  const place = at(listFilters, identifiers.listId)
  const before = getToChange(call, place, identifiers.uuid)
  const values = mergeValues(before, readFilterValues(payload), baseOf(payload))
  return withReplacedName(payload, before, change(call, place, identifiers.uuid, values))
})
