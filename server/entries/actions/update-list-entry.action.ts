import { omit, pick } from 'es-toolkit'
import type { ListEntry } from '#contract/entries'
import { readRules } from '#shared/entries/rules'
import { findReplacedText, updateEntry } from '#shared/entries/update'
import { defineEntryAction } from '../entry-action'
import { seenBeforeColleagues } from '../left-by-undo'
import { findReplacedValues } from '../replaced-values'

export default defineEntryAction('UPDATE_LIST_ENTRY', (work, call) => {
  const { listId, uuid } = call.identifiers
  const before = work.sight.getEntry(uuid)
  const payload = { ...call.payload }
  const { isUndo, keepsSubtasks } = payload
  const seen =
    payload.seen && isUndo === true
      ? seenBeforeColleagues(call, work.sight.elementsByUuid, before, payload.seen)
      : payload.seen
  const values = work.answers(omit(payload, ['seen', 'isUndo', 'keepsSubtasks']), { before })
  const changes = { ...values, seen, isUndo: isUndo === true, keepsSubtasks: keepsSubtasks === true }
  const entry = updateEntry(work.step, { listId, uuid, values: changes })
  // With `seen`, what came from outside was joined with what was there, so it is looked at now.
  if (seen) work.values(pick(entry, Object.keys(values) as (keyof ListEntry)[]))
  const updated = work.updated(uuid)
  const isOfOther = before.updated_by !== call.caller.user?.id
  // Not of a field that they may not read.
  const replacedText = isOfOther && !isUndo ? findReplacedText(changes, before, updated.entry) : undefined
  const { elementsByUuid } = work.sight
  const replacedValues =
    seen && !isUndo
      ? findReplacedValues(call, readRules(work.step, listId), {
          before: work.sight.show(before),
          after: updated.entry,
          seen,
          elementsByUuid,
        })
      : undefined
  return { ...updated, ...(replacedText && { replacedText }), ...(replacedValues && { replacedValues }) }
})
