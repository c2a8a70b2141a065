/*
 * Measures what the age of recurrence rules costs when their occurrences in a month are looked up.
 * Two sets of rules, alike except for their start, are bound to the same range, and `compare` runs
 * both lookups in turn. Occurrences are reduced to rule and date, which must be equal on both
 * sides before any time is taken.
 */
import 'temporal-polyfill/global'
import * as library from 'rrule-temporal'
import type { ListElement } from '#contract/lists'
import { createRecurrenceRuleUtils } from '#shared/recurrence/occurrences'
import type { RecurrenceRule } from '#shared/recurrence/rule'
import { compare, type Figure } from '../measure'

const patterns = [
  { frequency: 'daily' },
  { frequency: 'weekly', byDay: [{ weekday: 'MO' }, { weekday: 'WE' }, { weekday: 'FR' }] },
  { frequency: 'monthly', byMonthDay: [3] },
  { frequency: 'monthly', byDay: [{ weekday: 'MO', nth: 1 }] },
] as const

const dateField = { id: 1, uuid: 'date', listId: 1, name: 'Date', elementcategory: 4 } satisfies ListElement

/**
 * The patterns alternate, so each has 50 rules. With an interval of 1 both starts lead to the same
 * days; a longer one would count from the start and could differ.
 */
const makeRules = (dateTimeStart: string): RecurrenceRule[] =>
  Array.from({ length: 200 }, (_, index) => ({
    id: index,
    listId: 1,
    elementId: 1,
    type: 'auto',
    interval: 1,
    timezone: 'Europe/Berlin',
    dateTimeStart,
    exceptionDates: ['2031-03-10', '2031-03-12'],
    template: { title_text: 'Standup', date_hasTime: true },
    ...(patterns[index % patterns.length] as (typeof patterns)[number]),
  }))

/** One month of 200 rules that began ten years ago, against the same rules begun in that month. */
export default async function occurrences(): Promise<Figure[]> {
  const { buildEntriesForOccurrencesInRange } = createRecurrenceRuleUtils(library)
  // Ends at midnight in Berlin, where summer time has begun by then.
  const range = { from: '2031-03-01T00:00:00Z', to: '2031-03-31T22:00:00Z' }
  const findIn = (rules: readonly RecurrenceRule[]) => () =>
    buildEntriesForOccurrencesInRange({ rules, range, elementsByListId: { 1: [dateField] } }).map(({ occurrence }) => [
      occurrence.ruleId,
      occurrence.date,
    ])
  return [
    await compare('occurrences', findIn(makeRules('2021-03-01T08:00:00Z')), findIn(makeRules('2031-03-01T08:00:00Z'))),
  ]
}
