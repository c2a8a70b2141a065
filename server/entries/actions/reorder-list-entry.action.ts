import { reorderEntry } from '#shared/entries/reorder'
import { defineEntryAction } from '../entry-action'

export default defineEntryAction('REORDER_LIST_ENTRY', (work, { identifiers, payload }) => {
  work.sight.getEntry(identifiers.uuid)
  work.requireFields(payload.elementIdX, payload.elementIdY)
  const { uuid } = reorderEntry(work.step, { ...payload, ...identifiers })
  work.values(work.show(uuid))
  return work.updated(uuid)
})
