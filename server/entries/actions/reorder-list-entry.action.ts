import { reorderEntry } from '#shared/entries/reorder'
import { defineEntryAction } from '../entry-action'
import { seenBeforeColleagues } from '../left-by-undo'

export default defineEntryAction('REORDER_LIST_ENTRY', (work, call) => {
  const { identifiers, payload } = call
  const before = work.sight.getEntry(identifiers.uuid)
  work.requireFields(payload.elementIdX, payload.elementIdY)
  const seen = payload.seen && seenBeforeColleagues(call, work.sight.elementsByUuid, before, payload.seen)
  const { uuid } = reorderEntry(work.step, { ...payload, seen, ...identifiers })
  work.values(work.show(uuid))
  return work.updated(uuid)
})
