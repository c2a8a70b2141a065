/*
 * Checks recurrence rules from three sides: which occurrences a series has, how a rule reads as
 * text, and what is joined to an occurrence for display. Most range cases go through `findIn`,
 * which writes number and date as one text, so a right date with a wrong number fails too. The
 * random cases hold these numbers against a plain count of what the library itself returns. The
 * first import supplies the global `Temporal` that opening a series reads.
 */
import 'temporal-polyfill/global'
import * as library from 'rrule-temporal'
import { describe, expect, test } from 'vitest'
import { aField, taskFields } from '../entries/testing'
import { makeRandom } from '../utils/random'
import { createRecurrenceRuleUtils } from './occurrences'
import type { RecurrenceRule } from './rule'
import { stringifyRecurrenceRule } from './rule-text'
import { buildRuleTemplateKeysForElements, joinComputedValuesToVirtualOccurrences } from './templates'

/**
 * The factory takes the `RRuleTemporal` export out of the whole module.
 */
const utils = createRecurrenceRuleUtils(library)
/**
 * Adding it keeps the clock time only while clocks stand still: below it is used in early March,
 * before Berlin changes them, and in UTC.
 */
const day = 86_400_000

/** Daily at nine in Berlin, from the 3rd of March 2031, a Monday. */
const aRule = (rule: Partial<RecurrenceRule> = {}): RecurrenceRule => ({
  id: 7,
  listId: 1,
  elementId: 1,
  type: 'auto',
  frequency: 'daily',
  interval: 1,
  timezone: 'Europe/Berlin',
  dateTimeStart: '2031-03-03T08:00:00.000Z',
  template: { due_hasTime: true },
  ...rule,
})
/**
 * A rule finds its field by list id and then by `id`; without a match it would yield no entries.
 */
const elements = [{ ...aField('Date', 'due'), id: 1 }]
/**
 * `timezone` is the reader's, in which days begin for entries without a time; the rule keeps its
 * own.
 */
const findIn = (rule: RecurrenceRule, from: string, to: string, timezone = 'Europe/Berlin') =>
  utils
    .buildEntriesForOccurrencesInRange({
      rules: [rule],
      range: { from, to, timezone },
      elementsByListId: { 1: elements },
    })
    .map(({ due_date, occurrence }) => `${occurrence.sequence} ${due_date}`)

// Daily series number their days from the start, exceptions included. The 30th of March is number
// 27, and nine in Berlin is then 07:00 in UTC instead of 08:00. Ten years from March 2021 hold two
// leap days, hence 3652. Weekend number 4 runs from the 29th to the 31st, the first day asked for,
// and so shows. Nights last 8 hours, so the search goes back 32 with the extra day; it also finds
// number 6, which ended at 05:00 on the 9th, before 23:00, and is dropped again.
test.each<[string, Partial<RecurrenceRule>, [string, string], string[]]>([
  [
    'keeps its clock time when clocks change',
    {},
    ['2031-03-29T00:00Z', '2031-03-31T00:00Z'],
    ['26 2031-03-29T08:00:00.000Z', '27 2031-03-30T07:00:00.000Z'],
  ],
  [
    'includes both ends',
    {},
    ['2031-03-04T08:00:00Z', '2031-03-05T08:00:00Z'],
    ['1 2031-03-04T08:00:00.000Z', '2 2031-03-05T08:00:00.000Z'],
  ],
  [
    'ends after its last day',
    { until: '2031-03-04', dateTimeStart: '2031-03-03T22:30:00Z' },
    ['2031-03-01', '2031-04-01'],
    ['0 2031-03-03T22:30:00.000Z', '1 2031-03-04T22:30:00.000Z'],
  ],
  [
    'counts exceptions along',
    { count: 3, exceptionDates: ['2031-03-04'] },
    ['2031-03-01', '2031-04-01'],
    ['0 2031-03-03T08:00:00.000Z', '2 2031-03-05T08:00:00.000Z'],
  ],
  [
    'leaves moments out, too',
    { count: 2, exceptionDates: ['2031-03-03T08:00:00.000Z'] },
    ['2031-03-01', '2031-04-01'],
    ['1 2031-03-04T08:00:00.000Z'],
  ],
  [
    'begins with the first day that is meant',
    { frequency: 'weekly', byDay: [{ weekday: 'TU' }] },
    ['2031-03-01', '2031-03-12'],
    ['0 2031-03-04T08:00:00.000Z', '1 2031-03-11T08:00:00.000Z'],
  ],
  [
    'knows how many there were in ten years',
    { dateTimeStart: '2021-03-03T08:00:00Z' },
    ['2031-03-03', '2031-03-04'],
    ['3652 2031-03-03T08:00:00.000Z'],
  ],
  [
    'of weekends shows the one that has begun before',
    {
      frequency: 'weekly',
      dateTimeStart: '2031-03-01',
      template: { due_hasTime: false, due_date: '2031-03-01', due_endDate: '2031-03-03' },
    },
    ['2031-03-31', '2031-04-05'],
    ['4 2031-03-29', '5 2031-04-05'],
  ],
  [
    'of nights shows the one that goes on over midnight, not the one that has ended',
    {
      dateTimeStart: '2031-03-02T21:00:00.000Z',
      template: {
        due_hasTime: true,
        due_date: '2031-03-02T21:00:00.000Z',
        due_endDate: '2031-03-03T05:00:00.000Z',
      },
    },
    ['2031-03-09T23:00:00.000Z', '2031-03-10T12:00:00.000Z'],
    ['7 2031-03-09T21:00:00.000Z'],
  ],
])('a series %s', (_case, rule, [from, to], expected) => expect(findIn(aRule(rule), from, to)).toEqual(expected))

test("a day without a time is in the reader's day, wherever the rule was made", () => {
  const rule = aRule({
    dateTimeStart: '2031-03-03',
    template: { due_hasTime: false, due_date: '2031-03-03', due_endDate: '2031-03-05' },
  })
  // In New York the range is just the 5th of May. An entry covers three days, so those begun on
  // the 3rd and 4th still touch it; the 3rd of May is 61 days after the 3rd of March.
  expect(findIn(rule, '2031-05-05T04:00:00Z', '2031-05-06T03:59:59Z', 'America/New_York')).toEqual([
    '61 2031-05-03',
    '62 2031-05-04',
    '63 2031-05-05',
  ])
  // The range ends with the last second of 9999 in New York, when UTC is already in the year
  // 10000. A series stops at 9999-12-31, so nothing later may come out.
  const last = findIn(rule, '9999-12-31T05:00:00Z', '+010000-01-01T04:59:59Z', 'America/New_York')
  expect(last.at(-1)).toMatch('9999-12-31')
  // This is midnight of the 29th in Berlin. The end is two calendar days on, the 31st, though only
  // 47 hours lie between, since clocks change on the 30th.
  const occurrences = [{ sequence: 0, date: Date.parse('2031-03-28T23:00:00Z') }]
  expect(utils.buildEntriesForOccurrences({ rule, occurrences, ruleElement: { uuid: 'due' } })).toEqual([
    {
      listId: 1,
      due_hasTime: false,
      due_date: '2031-03-29',
      due_endDate: '2031-03-31',
      occurrence: { ruleId: 7, sequence: 0, date: '2031-03-28T23:00:00.000Z' },
    },
  ])
})

test('finds single occurrences', () => {
  // Three occurrences, on the 3rd, 4th and 5th: the one taken out still uses up number 1 and a
  // place in the count.
  const rule = aRule({ count: 3, exceptionDates: ['2031-03-04'] })
  const at = (sequence: number) => utils.getOccurrenceAtSequence({ rule, sequence })
  const [first, third] = ['2031-03-03', '2031-03-05'].map(date => Date.parse(`${date}T08:00:00Z`)) as [number, number]
  // Number 1 is left out and number 3 lies past the count; only the flag tells the two apart.
  expect([0, 1, 2, 3].map(at)).toEqual([
    { date: first },
    { date: null, isException: true },
    { date: third },
    { date: null },
  ])
  const { after, before, between, isException } = utils.createRRule(rule)
  // `after` gives the 4th although it is an exception: `after`, `before` and `between` do not look
  // at exceptions, so callers have to ask `isException`.
  expect([after('2031-03-01'), after(first), after(first, true), after(third)]).toEqual([
    first,
    first + day,
    first,
    null,
  ])
  // From a date past the end the search goes back from the last occurrence, hence the 5th for
  // 2032. A text without a zone is Berlin's clock: 09:00 is the occurrence of the 5th itself, so
  // the one before it is the 4th.
  expect([before(first), before(first, true), before('2032-01-01'), before('2031-03-05T09:00')]).toEqual([
    null,
    first,
    third,
    first + day,
  ])
  // Without the flag both ends move inwards by a millisecond, which leaves just the 4th.
  expect([between(first, third), between(first, third, true)]).toEqual([[first + day], [first, first + day, third]])
  expect([isException(first), isException(first + day)]).toEqual([false, true])
  expect(() => createRecurrenceRuleUtils({})).toThrow('Missing rrule library.')
})

describe('numbers are worked out as the library counts', () => {
  // The cases draw from this one generator in turn, so one draw more or less in a maker changes
  // the rules that come after it.
  const random = makeRandom(1)
  const weekdays = ['MO', 'TU', 'WE', 'TH', 'FR', 'SA', 'SU'] as const
  // May come out empty, which means no restriction: a series hands `byDay` to the library only
  // when it has members.
  const someDays = () => weekdays.filter(() => random.next() < 0.4).map(weekday => ({ weekday }))
  // Functions, so that each round draws a new rule.
  const makers: Record<string, () => Partial<RecurrenceRule>> = {
    days: () => ({ frequency: 'daily', byDay: random.next() < 0.5 ? someDays() : [] }),
    weeks: () => ({ frequency: 'weekly', byDay: someDays() }),
    'days of a month': () => ({ frequency: 'monthly', byMonthDay: random.pick([[], [1, 31], [29], [-1], [-30, 15]]) }),
    'weekdays of a month': () => ({
      frequency: 'monthly',
      byDay: [{ weekday: random.pick(weekdays), nth: random.pick([undefined, 1, 4, 5, -1, -5]) }],
    }),
    'weekdays on days of a month': () => ({ frequency: 'monthly', byDay: someDays(), byMonthDay: [13, 14, -1] }),
    // Begun on 2024-02-29, this meets a day that only leap years have.
    years: () => ({ frequency: 'yearly' }),
    'days and weeks on days of a month': () => ({
      frequency: random.pick(['daily', 'weekly']),
      byDay: random.next() < 0.5 ? someDays() : [],
      byMonthDay: random.pick([
        [13, 14],
        [29, -1],
        [-31, 31],
      ]),
    }),
    'weekdays of a year': () => ({
      frequency: 'yearly',
      byDay: [{ weekday: random.pick(weekdays), nth: random.pick([undefined, 1, 5, -1, -5, 20]) }],
    }),
    'days of the months of a year': () => ({
      frequency: 'yearly',
      byDay: random.next() < 0.5 ? someDays() : [{ weekday: 'MO', nth: 2 }],
      byMonthDay: random.pick([
        [8, 9, 10],
        [29, -1],
        [-30, 15],
      ]),
    }),
  }
  test.each(Object.entries(makers))('%s', (_case, make) => {
    for (let count = 0; count < 40; count++) {
      // A leap day, the end of a month and a day in the middle of one, at 09:00 UTC.
      const start = Date.parse(random.pick(['2024-02-29', '2023-01-31', '2025-06-18'])) + 9 * 3_600_000
      const rule = aRule({
        timezone: 'UTC',
        dateTimeStart: new Date(start).toISOString(),
        interval: 1 + random.below(4),
        ...make(),
      })
      // Whole days on from the start, so `from` has the series' time of day and may itself be an
      // occurrence.
      const from = start + random.below(3000) * day
      const { between } = utils.createRRule(rule)
      // Leaves out `from` itself. As numbers begin with 0, the count of those before is the number
      // of the next one.
      const earlier = between(start, from, true).filter(date => date < from)
      const [next] = between(from, from + 2000 * day, true)
      // Rare rules may have nothing in these 2000 days; then both sides below are undefined.
      const sequence = next === undefined ? undefined : earlier.length
      expect(
        findIn(rule, new Date(from).toISOString(), new Date(from + 2000 * day).toISOString())[0]?.split(' ')[0],
        JSON.stringify(rule),
      ).toBe(sequence?.toString())
      // And back again: the number alone has to lead to the same date.
      if (sequence !== undefined)
        expect(utils.getOccurrenceAtSequence({ rule, sequence }), JSON.stringify(rule)).toEqual({ date: next })
    }
  })
})

// `count` goes before `until`, so the row with both says nothing of a last day.
test.each<[string, Partial<RecurrenceRule> | null, string]>([
  ['without an end', {}, 'DAILY'],
  [
    'of weeks',
    { frequency: 'weekly', interval: 2, byDay: [{ weekday: 'FR' }, { weekday: 'MO' }] },
    'WEEKLY_INTERVAL Montag, Freitag 2',
  ],
  ['of weeks that names no day', { frequency: 'weekly' }, 'WEEKLY Montag'],
  ['that happens once', { count: 1 }, 'COUNT_ONCE'],
  ['with a count', { count: 5, until: '2031-05-01' }, 'DAILY, COUNT_MULTIPLE 5'],
  ['with a last day', { until: '2031-05-01' }, 'DAILY, UNTIL_DATE 01.05.2031'],
  ['with a last day that is none', { until: 'soon' }, 'RECURRENCE.INVALID_RULE'],
  ['that says nothing', null, 'RECURRENCE.INVALID_RULE'],
])('reads a rule %s', (_case, rule, expected) => {
  // Shows key and values in place of a text. The key for invalid rules lacks the prefix and so
  // stays whole.
  const translate = (id: string, values: object = {}) =>
    [id.replace('RECURRENCE.RULE_TO_TEXT.', ''), ...Object.values(values)].join(' ')
  expect(stringifyRecurrenceRule(rule && aRule(rule), translate, 'de')).toBe(expected)
})

test('an occurrence shows what a stored entry would', () => {
  const clients = aField('References', 'clients', { elementData: { childList: { id: 2 } } })
  const fields = [...taskFields, clients, aField('Files', 'files')]
  expect(buildRuleTemplateKeysForElements({ elements: fields })).toEqual(
    expect.arrayContaining(['title_text', 'due_endDate', 'clients_references', 'checklists']),
  )
  expect(
    buildRuleTemplateKeysForElements({ elements: fields }).filter(key => /searchText|_sort$|files|sub_/.test(key)),
  ).toEqual([])

  const template = {
    title_text: 'Standup',
    stage_categories: [2, 9],
    people_persons: [1, 5],
    clients_references: ['x', 'y'],
    created_by: 5,
  }
  const [occurrence] = utils.buildEntriesForOccurrences({
    rule: aRule({ template }),
    occurrences: [{ sequence: 0, date: 0 }],
    ruleElement: { uuid: 'due' },
  })
  const joined = joinComputedValuesToVirtualOccurrences({
    virtualOccurrences: occurrence ? [occurrence] : [],
    elements: fields,
    usersById: { 1: { id: 1, displayname: 'Mara', initials: 'M' } },
    // Knows only `x`, so `y` has to come out as not found.
    getEntryForIdentifiers: ({ listId, uuid }) =>
      uuid === 'x' ? { uuid, listId, sortOrder: 1, displayString: 'X', id: 3 } : null,
  })
  // Category 9 is unknown and dropped, while unknown people and references keep their places.
  expect(joined).toMatchObject([
    {
      displayString: 'Standup',
      stage_categories_sort: [{ name: 'Doing' }],
      people_persons_sort: [{ displayname: 'Mara' }, { id: 5, displayname: 'Member not found' }],
      clients_references_sort: [
        { id: 3, listId: 2, displayString: 'X' },
        { listId: 2, uuid: 'y', NOT_FOUND: true },
      ],
      files_filesData: [],
      created_by_displayname: 'Member not found',
    },
  ])
})
