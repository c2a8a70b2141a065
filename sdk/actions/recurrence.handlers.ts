/** All of these wait for the server, which works out the dates. */
import type { ChangedRule } from '#contract/recurrence'
import { defineHandlers, type Step } from '../interfaces'
import { takeEntries } from '../storage/merge'
import { takeSome } from '../storage/views.take'

const changing = {
  merge(step: Step, { rule, entries }: ChangedRule) {
    takeSome(step, 'RECURRENCE_RULES', { listId: rule.listId }, [rule])
    takeEntries(step, rule.listId, entries)
  },
  getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.UPDATE_RECURRENCE_RULE_FAILED' }),
}
const pathOf = ({ listId, id }: { listId: number; id: number }) => ({ listId, ruleId: id })

export default defineHandlers(() => ({
  CREATE_RECURRENCE_RULE: {
    ...changing,
    save: ({ ask, identifiers, payload }) => ask('POST lists/:listId/recurrence/rules', payload, identifiers),
    getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.CREATE_RECURRENCE_RULE_FAILED' }),
  },
  CREATE_RECURRENCE_RULE_EXCEPTION_FOR_SEQUENCE: {
    ...changing,
    save: ({ ask, identifiers, payload }) =>
      ask('POST lists/:listId/recurrence/rules/:ruleId/exceptions', payload, pathOf(identifiers)),
  },
  CREATE_RECURRENCE_RULE_OCCURRENCE_FOR_SEQUENCE: {
    ...changing,
    save: ({ ask, identifiers, payload }) =>
      ask('POST lists/:listId/recurrence/rules/:ruleId/occurrences', payload, pathOf(identifiers)),
  },
  DEPRECATE_RECURRENCE_RULE_OCCURRENCE: {
    ...changing,
    save: ({ ask, identifiers, payload }) =>
      ask('DELETE lists/:listId/recurrence/rules/:ruleId/occurrences/:occurrenceId', {
        ...pathOf(identifiers),
        occurrenceId: payload.occurrenceId,
      }),
  },
  DEPRECATE_RECURRENCE_RULE: {
    ...changing,
    save: ({ ask, identifiers, payload }) =>
      ask('DELETE lists/:listId/recurrence/rules/:ruleId', payload, pathOf(identifiers)),
    getErrorMessage: () => ({ translateId: 'RECURRENCE.ERRORS.DELETING_RULE_FAILED' }),
  },
}))
