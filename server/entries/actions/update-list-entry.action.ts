import { pick } from 'es-toolkit'
import { baseOf, withoutBase } from '#contract/base'
import type { EntryValues, ListEntry } from '#contract/entries'
import { findReplacedText, updateEntry } from '#shared/entries/update'
import { defineEntryAction } from '../entry-action'
import { seenBeforeColleagues } from '../left-by-undo'
import { withReplacedValues } from '../replaced-values'

export default defineEntryAction('UPDATE_LIST_ENTRY', (work, call) => {
  const { listId, uuid } = call.identifiers
  const before = work.sight.getEntry(uuid)
  const base = baseOf<EntryValues>(call.payload ?? {})
  const { undoes } = base
  const values = work.answers(withoutBase(call.payload ?? {}), { before })
  const seen = undoes ? seenBeforeColleagues(call, work.sight.elementsByUuid, before, base, values) : base.values
  const entry = updateEntry(work.step, { listId, uuid, values: { ...values, base: { undoes, values: seen } } })
  // With `seen`, what came from outside was joined with what was there, so it is looked at now.
  if (seen) work.values(pick(entry, Object.keys(values) as (keyof ListEntry)[]))
  const updated = work.updated(uuid)
  const isOfOther = before.updated_by !== call.caller.user?.id
  // Not of a field that they may not read.
  const replacedText = seen && isOfOther && !undoes ? findReplacedText(values, seen, before, updated.entry) : undefined
  const answer = seen && !undoes ? withReplacedValues(work, call, { before, updated, seen }) : updated
  return replacedText ? { ...answer, replacedText } : answer
})
