import { baseOfMove, reorderEntry } from '#shared/entries/reorder'
import { defineEntryAction } from '../entry-action'
import { seenBeforeColleagues } from '../left-by-undo'

export default defineEntryAction('REORDER_LIST_ENTRY', (work, call) => {
  const { identifiers, payload } = call
  const before = work.sight.getEntry(identifiers.uuid)
  work.requireFields(payload.elementIdX, payload.elementIdY)
  const { values, ...others } = baseOfMove(payload)
  const seen = values && seenBeforeColleagues(call, work.sight.elementsByUuid, before, values)
  const { uuid } = reorderEntry(work.step, { ...payload, base: { ...others, values: seen }, ...identifiers })
  work.values(work.show(uuid))
  return work.updated(uuid)
})
