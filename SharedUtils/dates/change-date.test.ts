/*
 * Checks how `changeDate` turns a stored date and one change into the members that have to be
 * stored. The first test moves days and times across clock changes in three zones; the table then
 * goes through the kinds of change in Berlin. Cases are written as clock readings, which `at`
 * turns into moments with the same `zones` functions that `changeDate` uses. A result holds just
 * the members that differ: an empty object means that nothing differs, null that the change is
 * refused.
 */
import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import { changeDate, type DateChange } from './change-date'
import type { DateValue } from './entry-dates'
import { getZone } from './zones'

/**
 * A text with just a date is parsed as midnight UTC, so the division leaves a whole number:
 * '1970-01-02' gives 1.
 */
const dayOf = (text: string) => Date.parse(text) / 86_400_000
/**
 * Cases spread this and name just the members they set.
 */
const none: DateValue = { date: null, endDate: null, duration: null, hasTime: null }

/** Clocks change on 28 March 2027 in Berlin and on 14 March in Los Angeles, and never in Tokyo. */
const zones = ['Europe/Berlin', 'America/Los_Angeles', 'Asia/Tokyo']
/**
 * The added Z makes Date.parse take the clock reading as if it were UTC, and `momentAt` then finds
 * the real moment: 09:00 on 10 March 2027 in Berlin becomes 08:00Z.
 */
const at = (clock: string, zone: string) => new Date(getZone(zone).momentAt(Date.parse(`${clock}Z`))).toISOString()
/**
 * The way back from `at`, cut to the minute. Null and undefined pass through, so a missing date
 * fails the comparison instead of throwing.
 */
const clockOf = (moment: string | null | undefined, zone: string) =>
  moment && new Date(getZone(zone).wallClock(Date.parse(moment))).toISOString().slice(0, 16)

test.each(zones)('a move over a change of the clocks keeps time of day and length in %s', zone => {
  const move: DateChange = { type: 'move', days: 21 }
  const bar = { ...none, date: '2027-03-10', endDate: '2027-03-12', hasTime: false }
  expect(changeDate(bar, move, zone)).toEqual({ date: '2027-03-31', endDate: '2027-04-02' })
  const meeting = { ...none, date: at('2027-03-10T09:00', zone), endDate: at('2027-03-10T11:00', zone), hasTime: true }
  const moved = changeDate(meeting, move, zone)
  // Clocks are compared because the moments shift: in Berlin 09:00 is 08:00Z before the move and
  // 07:00Z after it.
  expect([clockOf(moved?.date, zone), clockOf(moved?.endDate, zone)]).toEqual(['2027-03-31T09:00', '2027-03-31T11:00'])
  const lasting = { ...none, date: at('2027-03-10T09:00', zone), duration: '2 hours', hasTime: true }
  // The duration is carried over unchanged, so it isn't part of the result.
  expect(changeDate(lasting, move, zone)).toEqual({ date: moved?.date })
})

const berlin = 'Europe/Berlin'
const time = (clock: string) => at(`2031-05-${clock}`, berlin)
/**
 * Four hours across midnight, so the two edges lie on different days.
 */
const timed = { ...none, date: time('13T22:00'), endDate: time('14T02:00'), hasTime: true }
const day = (date: string) => dayOf(`2031-05-${date}`)

// Pulling the start by -1 turns 2 days into 2 - (-1) = 3, while an end pulled from the 12th back
// to the 10th meets its start and becomes null.
test.each<[string, DateValue, DateChange, Partial<DateValue> | null]>([
  [
    'an undated entry gets a time',
    none,
    { type: 'moveToTime', day: day('13'), minute: 630 },
    { date: time('13T10:30'), hasTime: true },
  ],
  [
    'a time is given up for the whole day',
    { ...none, date: time('13T10:30'), endDate: time('13T11:30'), hasTime: true },
    { type: 'moveToDay', day: day('14') },
    { date: '2031-05-14', endDate: null, hasTime: false },
  ],
  [
    'days that get a time become an hour',
    { ...none, date: '2031-05-13', endDate: '2031-05-15', hasTime: false },
    { type: 'moveToTime', day: day('14'), minute: 840 },
    { date: time('14T14:00'), endDate: time('14T15:00'), hasTime: true },
  ],
  [
    'the start is pulled, and the end that a duration told stays',
    { ...none, date: '2031-05-13', duration: '2 days', hasTime: false },
    { type: 'stretch', edge: 'start', days: -1 },
    { date: '2031-05-12', duration: '3 days' },
  ],
  [
    'what lasts three days lasts four',
    { ...none, date: '2031-05-13', duration: '3 days', hasTime: false },
    { type: 'stretch', edge: 'end', days: 1 },
    { duration: '4 days' },
  ],
  [
    'pulled back to one day it has no end',
    { ...none, date: '2031-05-10', endDate: '2031-05-12', hasTime: false },
    { type: 'stretch', edge: 'end', days: -2 },
    { endDate: null },
  ],
  [
    'a night that is stretched keeps its hours',
    timed,
    { type: 'stretch', edge: 'end', days: 1 },
    { endDate: time('15T02:00') },
  ],
  [
    'a time without an end keeps its last day for all who read it',
    { ...none, date: time('13T09:00'), hasTime: true },
    { type: 'stretch', edge: 'end', days: 2 },
    { endDate: time('15T09:00') },
  ],
  ['no start comes behind its end', timed, { type: 'stretch', edge: 'start', days: 1 }, null],
  [
    'a length that decided gives way to the new end',
    { ...none, date: time('13T09:00'), endDate: time('13T10:00'), duration: '3 hours', hasTime: true },
    { type: 'stretchToTime', edge: 'end', day: day('13'), minute: 660 },
    { endDate: time('13T11:00'), duration: null },
  ],
  [
    'an end that lay before its start is not carried on',
    { ...none, date: '2031-05-13', endDate: '2031-05-01', hasTime: false },
    { type: 'move', days: 1 },
    { date: '2031-05-14', endDate: null },
  ],
  ['nothing moved is nothing stored', timed, { type: 'move', days: 0 }, {}],
  ['no day follows the last one', { ...none, date: '9999-12-29' }, { type: 'move', days: 9 }, null],
  ['taken off the calendar', timed, { type: 'unschedule' }, { date: null, endDate: null, hasTime: null }],
])('%s', (_case, value, change, expected) => expect(changeDate(value, change, berlin)).toEqual(expected))
