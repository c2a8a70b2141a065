/*
 * Archives the one entry that stands for the given occurrence; an entry the caller can't see gets
 * the same NOT_FOUND as one that doesn't exist, so the answer gives nothing away.
 */
import { archiveEntries } from '#shared/entries/archive'
import { TavrikError } from '#shared/errors/errors'
import { findOccurrenceEntries } from '../occurrences'
import { defineRuleAction } from '../rule-action'

export default defineRuleAction('DEPRECATE_RECURRENCE_RULE_OCCURRENCE', ({ step, sight }, rule, { payload }) => {
  const entry = findOccurrenceEntries(step, rule).find(({ occurrence }) => occurrence?.id === payload.occurrenceId)
  if (!entry || !sight.sees(entry)) throw new TavrikError('NOT_FOUND', 'There is no such occurrence')
  archiveEntries(step, { listId: rule.listId, listEntryUuids: [entry.uuid] })
  return undefined
})
