import type { RecurrenceRule } from '#shared/recurrence/rule'
import { takeAll } from '../storage/take-views'
import { defineReplicas, wholeKind } from './replicas'
import type { ListSubject } from './subjects'

const recurrenceRules = wholeKind<ListSubject, RecurrenceRule[]>({
  time: 'recurrenceRules',
  mark: 'nextRecurrenceRuleWatermark',
  resource: 'RECURRENCE_RULES',
  load: ({ ask, subject }) => ask('GET lists/:listId/recurrence/rules', subject),
  take: (step, list, rules) => takeAll(step, 'RECURRENCE_RULES', list, rules),
})

export default defineReplicas({ list: { recurrenceRules } })
