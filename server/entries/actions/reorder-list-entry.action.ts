import { baseOfMove, reorderEntry } from '#shared/entries/reorder'
import { defineEntryAction } from '../entry-action'
import { seenBeforeColleagues } from '../left-by-undo'
import { withReplacedValues } from '../replaced-values'

export default defineEntryAction('REORDER_LIST_ENTRY', (work, call) => {
  const { identifiers, payload } = call
  const before = work.sight.getEntry(identifiers.uuid)
  work.requireFields(payload.elementIdX, payload.elementIdY)
  const { values, ...others } = baseOfMove(payload)
  const seen = values && others.undoes ? seenBeforeColleagues(call, work.sight.elementsByUuid, before, values) : values
  const { uuid } = reorderEntry(work.step, { ...payload, base: { ...others, values: seen }, ...identifiers })
  work.values(work.show(uuid))
  const updated = work.updated(uuid)
  return seen && !others.undoes ? withReplacedValues(work, call, { before, updated, seen }) : updated
})
