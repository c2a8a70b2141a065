import { TavrikError } from '#shared/errors/errors'
import { findDateAt, leaveOut } from '../occurrences'
import { defineRuleAction } from '../rule-action'

export default defineRuleAction(
  'CREATE_RECURRENCE_RULE_EXCEPTION_FOR_SEQUENCE',
  (_, rule, { payload: { sequence } }) => {
    const { date, isException } = findDateAt(rule, sequence)
    if (isException) return undefined
    if (date === null) throw new TavrikError('NOT_FOUND', 'There is no such occurrence')
    return leaveOut(rule, { sequence, date })
  },
)
