/** The server works out the dates. Without it, a new rule is shown by itself, and all others wait. */
import type { ListEntry } from '#contract/entries'
import type { ChangedRule, NewRecurrenceRule } from '#contract/recurrence'
import { makeProvisionalRuleId, type RecurrenceRule } from '#shared/recurrence/rule'
import { type AppliedAction, type Data, type DataStep, defineHandlers } from '../interfaces'
import { takeSome } from '../storage/take-views'
import { takeEntries } from './entry-rules'

/**
 * Spread first into each handler below, so a `getErrorMessage` of a handler's own, standing after
 * it, replaces this one. The answer of the server carries the rule and the entries that changed
 * with it, and `merge` takes both in one step.
 */
const changing = {
  merge(step: DataStep, { rule, entries }: ChangedRule) {
    takeSome(step, 'RECURRENCE_RULES', { listId: rule.listId }, [rule])
    takeEntries(step, entries)
  },
  getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.UPDATE_RECURRENCE_RULE_FAILED' }),
}
/**
 * The actions name a rule by `id`, the routes by `ruleId`: { listId: 4, id: 9 } becomes { listId:
 * 4, ruleId: 9 }.
 */
const pathOf = ({ listId, id }: { listId: number; id: number }) => ({ listId, ruleId: id })

type Creation = AppliedAction<'CREATE_RECURRENCE_RULE'>

/**
 * Decides whether a creation can be shown at all, and then gives the entry to show it on.
 * Undefined when the list or the entry is not held here.
 */
export function findRepeating(
  data: Data,
  { identifiers: { listId }, payload: { entryId } }: Pick<Creation, 'identifiers' | 'payload'>,
): ListEntry | undefined {
  // A string is the uuid, by which entries are looked up directly. Any other `entryId` is compared
  // with the server's ids, which takes a walk through the list.
  if (typeof entryId === 'string') return data.get('LIST_ENTRY', { listId, uuid: entryId })
  for (const entry of data.get('LIST_ENTRIES', { listId })?.values() ?? []) if (entry.id === entryId) return entry
  return undefined
}

/** Without a template nothing is shown of what is to come. */
function makeRule(data: Data, { identifiers: { listId }, payload, timestamp, uuid }: Creation): RecurrenceRule {
  const given = payload.rule as NewRecurrenceRule
  // The payload names the element by id, but the entry keeps its date under the element's uuid. If
  // the element is not held, `date` stays undefined and the next choice for the start applies.
  const element = Object.values(data.get('LIST_ELEMENTS', { listId }) ?? {}).find(({ id }) => id === payload.elementId)
  const date = element && findRepeating(data, { identifiers: { listId }, payload })?.[`${element.uuid}_date`]
  // The start is the date given, else the entry's own, else the time of the action. `||` also
  // passes over an empty string: with '' given and '2031-03-05' in the entry, the rule starts at
  // 2031-03-05T00:00:00.000Z. A date that cannot be parsed makes `toISOString` throw.
  return {
    ...given,
    id: makeProvisionalRuleId(uuid),
    listId,
    elementId: payload.elementId,
    type: given.type ?? 'auto',
    dateTimeStart: new Date(given.dateTimeStart || date || timestamp).toISOString(),
    exceptionDates: [],
    template: {},
  }
}

export default defineHandlers(() => ({
  CREATE_RECURRENCE_RULE: {
    ...changing,
    isOptimisticUpdatePossible: (data, action) => Boolean(findRepeating(data, action)),
    optimistic(step, action) {
      const entry = findRepeating(step, action)
      // Without the entry neither the rule nor an occurrence is written, so no provisional rule
      // stands alone.
      if (!entry) return
      const { listId, uuid } = entry
      const rule = makeRule(step, action)
      // A rule given without a type is 'auto' by now and so gets sequence 0; 'task' alone starts
      // at 1.
      const occurrence = { ruleId: rule.id, sequence: rule.type === 'task' ? 1 : 0, date: rule.dateTimeStart }
      // One without an id would be taken for an occurrence that is not stored, and could not be opened.
      const id = entry.id ?? rule.id
      step.set('RECURRENCE_RULE', { listId, id: rule.id }, rule)
      // The entry is copied with its values, and just its occurrence is replaced.
      step.set('LIST_ENTRY', { listId, uuid }, { ...entry, occurrence: { ...occurrence, id } })
    },
    // Has the shape of the server's answer, rule and entries. `flat` turns an entry that is not
    // found into an empty list instead of a gap.
    optimisticServerResponse: (data, action) => ({
      rule: makeRule(data, action),
      entries: [findRepeating(data, action) ?? []].flat(),
    }),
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
    // The occurrence is named in the path, so its id moves from the payload to the identifiers,
    // and no payload is sent.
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
