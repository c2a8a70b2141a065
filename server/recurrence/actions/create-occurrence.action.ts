import { TavrikError } from '#shared/errors/errors'
import { findDateAt, findNext, findOccurrenceEntries, storeOccurrence } from '../occurrences'
import { defineRuleAction } from '../rule-action'

export default defineRuleAction(
  'CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE',
  ({ step }, rule, { database, payload: { sequence } }) => {
    const { date } = findDateAt(rule, sequence)
    if (date === null) throw new TavrikError('NOT_FOUND', 'There is no such occurrence')
    if (!findOccurrenceEntries(step, rule).some(({ occurrence }) => occurrence?.sequence === sequence))
      storeOccurrence({ database, step }, rule, { sequence, date })
    return sequence === rule.nextSequence ? findNext(rule, sequence + 1) : undefined
  },
)
