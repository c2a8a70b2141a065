import type { AllId } from '#contract/define'
import { getId } from '../lists/records'
import { listTarget, type ReadContext, requireRight } from '../rights/rights'
import { defineRoutes } from '../routes'
import { getSeenRule } from './rule-action'
import { readSeenRules } from './rules'

type InList = ReadContext & { path: { listId: AllId } }
const listIdOf = ({ database, path }: InList) => getId(database, 'lists', path.listId)
const ruleOf = (call: InList & { path: { ruleId: AllId } }) => ({
  listId: listIdOf(call),
  id: Number(call.path.ruleId),
})

export default defineRoutes({
  'GET lists/:listId/recurrence/rules'(call) {
    requireRight(call, listTarget(listIdOf(call)), 'getList')
    return readSeenRules(call, listIdOf(call))
  },
  'GET lists/:listId/recurrence/rules/:ruleId': call => getSeenRule(call, listIdOf(call), ruleOf(call).id).shown,
  'POST lists/:listId/recurrence/rules': call =>
    call.act('CREATE_RECURRENCE_RULE', { listId: listIdOf(call) }, call.body),
  'POST lists/:listId/recurrence/rules/:ruleId/exceptions': call =>
    call.act('CREATE_RECURRENCE_RULE_EXCEPTION_FOR_SEQUENCE', ruleOf(call), call.body),
  'POST lists/:listId/recurrence/rules/:ruleId/occurrences': call =>
    call.act('CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE', ruleOf(call), call.body),
  'DELETE lists/:listId/recurrence/rules/:ruleId/occurrences/:occurrenceId': call =>
    call.act('DEPRECATE_RECURRENCE_RULE_OCCURRENCE', ruleOf(call), { occurrenceId: Number(call.path.occurrenceId) }),
  'DELETE lists/:listId/recurrence/rules/:ruleId': call =>
    call.act('DEPRECATE_RECURRENCE_RULE', ruleOf(call), call.body),
})
