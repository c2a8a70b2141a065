import { defineFileHolders, findNamedIn } from '../files/holder'
import { findRight, listTarget, permits } from '../rights/rights'
import { recurrenceRules } from './rules'

/** By the calendar, the next entry of a series is made from what its rule says. A task that is done hands on what it holds. */
export default defineFileHolders({
  table: 'recurrenceRules',
  openReader:
    from =>
    ({ holderId }) => {
      const rule = recurrenceRules.find(from.database, holderId)
      const right = rule && findRight(from, listTarget(rule.listId))
      return permits(right, 'getListFiles') && !right?.entryRestrictions && !right?.elementRestrictions
    },
  records: {
    resources: ['RECURRENCE_RULE'],
    endsWhenDeprecated: true,
    findNamed: rule => (rule.type === 'task' ? { template: [] } : findNamedIn(rule, { texts: ['template'] })),
  },
})
