/**
 * What page, store and server must answer alike, wherever each of them stands: dates, filters, status, series and
 * order, on the days on which clocks change. Moments are written with the offset that the clocks there have.
 */
import * as library from 'rrule-temporal'
import type { ListEntry } from '#contract/entries'
import { dateTimeFilterModi } from '../constants/data-model/filters'
import { aField } from '../entries/testing'
import { filterListEntries } from '../filters/filter-entries'
import { createRecurrenceRuleUtils } from '../recurrence/occurrences'
import { orderListEntries } from '../sorting/entry-order'
import { getTaskStatusForEntry } from '../tasks/task-status'
import { type DateCase, dateCases } from './dates.cases'

const title = aField('Textfield', 'title', { id: 1 })
const due = aField('Date', 'due', { id: 2 })

// biome-ignore format: a table
const clockChanges = [
  ['Europe/Berlin',    '2024-03-30', '2024-03-31', '2024-04-01', '+01:00', '+02:00'],
  ['Europe/Berlin',    '2024-10-26', '2024-10-27', '2024-10-28', '+02:00', '+01:00'],
  ['America/New_York', '2024-03-09', '2024-03-10', '2024-03-11', '-05:00', '-04:00'],
  ['America/New_York', '2024-11-02', '2024-11-03', '2024-11-04', '-04:00', '-05:00'],
  ['Australia/Sydney', '2024-10-05', '2024-10-06', '2024-10-07', '+10:00', '+11:00'],
  ['Australia/Sydney', '2024-04-06', '2024-04-07', '2024-04-08', '+11:00', '+10:00'],
] as const

const changeCases = clockChanges.flatMap(([timezone, dayBefore, day, dayAfter, before, after]): DateCase[] => {
  const first = Date.parse(`${day}T00:00${before}`)
  const last = Date.parse(`${day}T23:59:59.999${after}`)
  const anEntry = (uuid: string, date: string | number): ListEntry => ({
    listId: 1,
    uuid,
    sortOrder: 1,
    due_hasTime: typeof date === 'number',
    due_date: new Date(date).toISOString().slice(0, typeof date === 'number' ? undefined : 10),
  })
  const listEntries = [
    anEntry('day before', dayBefore),
    anEntry('just before', first - 1),
    anEntry('day', day),
    anEntry('first moment', first),
    anEntry('last moment', last),
    anEntry('just after', last + 1),
    anEntry('day after', dayAfter),
  ]
  const filter = { AND: { TERMS: [{ elementId: 2, dateType: dateTimeFilterModi.TODAY }] } }
  const rule = {
    id: 1,
    listId: 1,
    elementId: 2,
    type: 'auto',
    frequency: 'daily',
    interval: 1,
    timezone,
    dateTimeStart: `${dayBefore}T09:00:00`,
    template: { due_hasTime: true },
  } as const

  return [
    ...[first, last].flatMap((now): DateCase[] => [
      {
        name: `today in ${timezone} at ${new Date(now).toISOString()}`,
        found: () =>
          filterListEntries({
            listEntries,
            filter,
            listElementsByUuid: { due },
            currentUser: { id: 1, timezone },
            now,
          }).map(({ uuid }) => uuid),
        expected: ['day', 'first moment', 'last moment'],
      },
      {
        name: `what is due in ${timezone} at ${new Date(now).toISOString()}`,
        found: () => listEntries.map(entry => getTaskStatusForEntry({ entry, dateElement: due, now, timezone }).id),
        expected: ['overdue', 'overdue', 'dueToday', 'dueToday', 'dueToday', 'upcoming', 'upcoming'],
      },
    ]),
    {
      name: `daily at nine in ${timezone} around ${day}`,
      found: () =>
        createRecurrenceRuleUtils(library)
          .buildEntriesForOccurrencesInRange({
            rules: [rule],
            range: { from: dayBefore, to: last + 12 * 3_600_000, timezone },
            elementsByListId: { 1: [due] },
          })
          .map(({ due_date }) => Date.parse(String(due_date))),
      expected: [`${dayBefore}T09:00${before}`, `${day}T09:00${after}`, `${dayAfter}T09:00${after}`].map(date =>
        Date.parse(date),
      ),
    },
    {
      name: `by date around ${day}`,
      found: () =>
        orderListEntries({
          listEntries: listEntries.toReversed(),
          listElements: [due],
          orderBy: { elementId: 2, direction: 'asc' },
          currentUser: { settings: {}, timezone },
        }).map(({ uuid }) => uuid),
      // A day begins with its first moment, wherever it is lived.
      expected: ['day before', 'just before', 'day', 'first moment', 'last moment', 'day after', 'just after'],
    },
  ]
})

const words = ['10', '9', 'Apfel', 'äpfel', 'Öl', 'Zebra', 'あ', '中']
const letterCase: DateCase = {
  name: 'letters of several languages',
  found: () =>
    orderListEntries({
      listEntries: words
        .toReversed()
        .map((word, place): ListEntry => ({ listId: 1, uuid: word, sortOrder: place, title_text: word })),
      listElements: [title],
      orderBy: { elementId: 1, direction: 'asc' },
      currentUser: { settings: { language: 'de' } },
    }).map(({ uuid }) => uuid),
  expected: words,
}

const cases: readonly DateCase[] = [...dateCases, ...changeCases, letterCase]
export const foundEverywhere = () => Object.fromEntries(cases.map(each => [each.name, each.found()]))
export const expectedEverywhere = () => Object.fromEntries(cases.map(each => [each.name, each.expected]))
