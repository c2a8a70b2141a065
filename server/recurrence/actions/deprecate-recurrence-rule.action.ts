/*
 * Ends a rule and, on request, archives those of its entries that the caller sees. The second
 * search skips what was just archived, so the others stay and merely lose their place in the
 * series.
 */
import { archiveEntries } from '#shared/entries/archive'
import { uuidsOf } from '#shared/entries/rules'
import { findOccurrenceEntries } from '../occurrences'
import { defineRuleAction, requirePermission } from '../rule-action'

export default defineRuleAction('DEPRECATE_RECURRENCE_RULE', ({ step, sight }, rule, { now, payload }) => {
  if (payload.deprecateEntries) {
    requirePermission(sight, 'deprecateListEntries')
    archiveEntries(step, {
      listId: rule.listId,
      listEntryUuids: uuidsOf(findOccurrenceEntries(step, rule).filter(sight.sees)),
    })
  }
  // Those that stay are entries like any other.
  for (const entry of findOccurrenceEntries(step, rule)) step.put({ ...entry, occurrence: null })
  // A rule that had already ended keeps its first time.
  return { deprecated_at: rule.deprecated_at ?? now }
})
