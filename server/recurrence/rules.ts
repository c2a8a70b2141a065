/** The recurrence rules of a list, and what somebody sees of them. */
import 'temporal-polyfill/global'
import { omit, pickBy } from 'es-toolkit'
import { RRuleTemporal } from 'rrule-temporal'
import type { ListEntry } from '#contract/entries'
import { createRecurrenceRuleUtils } from '#shared/recurrence/occurrences'
import type { RecurrenceRule } from '#shared/recurrence/rule'
import { table } from '../core/table'
import { findVisibleList, type VisibleList } from '../entries/visible-list'
import type { ReadContext } from '../rights/rights'

export interface StoredRule extends RecurrenceRule {
  /**
   * Of a rule that goes by the calendar: the first occurrence whose day has not come yet. No date: the series is over.
   */
  nextSequence?: number | null
  nextDate?: string | null
  /** When that one becomes an entry. Null until it is worked out, and whenever it may have changed. */
  dueAt?: string | null
  created_by?: number | null
  created_at: string
  updated_at: string
}

export const recurrenceRules = table<StoredRule>('recurrenceRules', {
  objects: ['byDay', 'byMonthDay', 'exceptionDates', 'template'],
})
/** What names files in a rule. */
export const templateOf = ({ id }: Pick<StoredRule, 'id'>) =>
  ({ holder: 'recurrenceRules', holderId: id, part: 'template' }) as const
export const recurrenceUtils = createRecurrenceRuleUtils({ RRuleTemporal })

/**
 * An occurrence that has become an entry shows as that one alone. Who does not see the entry, such as after a course was
 * handed over, is shown nothing in its place: to them its date is left out.
 */
function findHiddenDates({ list, right, sees }: VisibleList): Map<number, string[]> {
  const dates = new Map<number, string[]>()
  if (!right.entryRestrictions) return dates
  for (const entry of list.values())
    if (isHiddenOccurrence(sees, entry)) {
      const { ruleId, date } = entry.occurrence as NonNullable<ListEntry['occurrence']>
      dates.set(ruleId, [...(dates.get(ruleId) ?? []), date])
    }
  return dates
}
export const isHiddenOccurrence = (sees: VisibleList['sees'], entry: ListEntry | undefined): boolean =>
  Boolean(entry?.occurrence && !entry.deprecated_at && !sees(entry))

/**
 * A template tells what an entry holds: so only to those who would see that entry, and without the fields that are
 * hidden from them.
 */
export function showRule(
  sight: VisibleList,
  rule: StoredRule,
  hiddenDates = findHiddenDates(sight),
): RecurrenceRule | undefined {
  const { elements, sees } = sight
  const isFieldSeen = elements.some(({ id }) => id === rule.elementId)
  if (!isFieldSeen || !sees({ ...rule.template, listId: rule.listId } as ListEntry)) return undefined
  const isSeen = (key: string) => !key.includes('-') || elements.some(({ uuid }) => key.startsWith(uuid))
  return {
    ...omit(rule, ['nextSequence', 'nextDate', 'dueAt']),
    exceptionDates: [...(rule.exceptionDates ?? []), ...(hiddenDates.get(rule.id) ?? [])],
    template: pickBy(rule.template, (_, key) => isSeen(key)),
  }
}

/** The live ones that this person sees, by id. */
export function readSeenRules(from: ReadContext, listId: number): RecurrenceRule[] {
  const rules = recurrenceRules.findAll(from.database, 'listId = ? AND deprecated_at IS NULL ORDER BY id', listId)
  const sight = rules.length ? findVisibleList(from, listId) : undefined
  if (!sight) return []
  const hiddenDates = findHiddenDates(sight)
  return rules.flatMap(rule => showRule(sight, rule, hiddenDates) ?? [])
}
