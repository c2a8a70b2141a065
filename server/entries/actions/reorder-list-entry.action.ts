import { baseOfMove, readValues, reorderEntry } from '#shared/entries/reorder'
import { readRules } from '#shared/entries/rules'
import { defineEntryAction } from '../entry-action'
import { seenBeforeColleagues } from '../left-by-undo'
import { withReplacedValues } from '../replaced-values'

export default defineEntryAction('REORDER_LIST_ENTRY', (work, call) => {
  const { identifiers, payload } = call
  const before = work.sight.getEntry(identifiers.uuid)
  work.requireFields(payload.elementIdX, payload.elementIdY)
  const base = baseOfMove(payload)
  const written = readValues(readRules(work.step, identifiers.listId), payload)
  const seen = base.undoes ? seenBeforeColleagues(call, work.sight.elementsByUuid, before, base, written) : base.values
  const { uuid } = reorderEntry(work.step, { ...payload, base: { ...base, values: seen }, ...identifiers })
  work.values(work.show(uuid))
  const updated = work.updated(uuid)
  return seen && !base.undoes ? withReplacedValues(work, call, { before, updated, seen }) : updated
})
