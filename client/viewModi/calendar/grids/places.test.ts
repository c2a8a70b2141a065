/*
 * Checks the arithmetic behind the grids without rendering anything. Boxes and bars go through the
 * two placing functions, and the results are boiled down to short labels by name, so the order in
 * which they come back does not matter. The drag tests feed pressed and released places into the
 * planning functions and compare the date change that comes out. The polyfill is imported for its
 * effect alone: it puts Temporal on the global object.
 */
import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import { dayLength, getZone } from '#shared/dates/zones'
import { spanBetween } from '../engine/calendar-event'
import { placeInColumns, placeInRows } from '../engine/layout'
import { planDrag, planNew } from './plan-drag'

const box = (name: string, start: number, end: number) => ({ name, start, end })

// The labels read column index + span / column count. C begins at 600, just when A ends, and takes
// A's column. In the last case D follows B in column 1 and widens over column 2, where C has ended
// at 30.
test.each([
  [
    'what only touches shares a column',
    [box('A', 540, 600), box('B', 570, 630), box('C', 600, 660)],
    { A: '0+1/2', C: '0+1/2', B: '1+1/2' },
  ],
  ['what is apart has the whole day', [box('A', 540, 570), box('B', 600, 660)], { A: '0+1/1', B: '0+1/1' }],
  [
    'a box widens over columns with nothing in its way',
    [box('A', 0, 120), box('B', 0, 60), box('C', 0, 30), box('D', 60, 120)],
    { A: '0+1/3', B: '1+1/3', D: '1+2/3', C: '2+1/3' },
  ],
])('in the hours %s', (_case, boxes, expected) =>
  expect(
    Object.fromEntries(
      placeInColumns(boxes).map(({ name, columnIndex, columnSpan, columnCount }) => [
        name,
        `${columnIndex}+${columnSpan}/${columnCount}`,
      ]),
    ),
  ).toEqual(expected),
)

// B shares day 2 with A, so it goes to row 1 in both orders; C begins after A's last day and fits
// into row 0.
test('bars take the first row that is free on their days, the longest first where they stand above the hours', () => {
  const bars = [
    { name: 'A', first: 1, last: 2 },
    { name: 'B', first: 2, last: 3 },
    { name: 'C', first: 3, last: 6 },
    { name: 'D', first: 0, last: 0 },
  ]
  const rowsOf = (order: 'earliest' | 'longest') =>
    Object.fromEntries(placeInRows(bars, order).map(({ name, rowIndex }) => [name, rowIndex]))
  expect(rowsOf('earliest')).toEqual({ D: 0, A: 0, B: 1, C: 0 })
  expect(rowsOf('longest')).toEqual({ C: 0, A: 0, B: 1, D: 0 })
})

const zone = getZone('Europe/Berlin')
const day = 22_000
/**
 * Takes a minute of the wall clock in the zone, so the meeting lasts from 9:00 to 11:00 there.
 */
const at = (minute: number) => zone.momentAt(day * dayLength + minute * 60_000)
const meeting = spanBetween(at(540), at(660), true, zone)

test.each([
  ['moves by steps of its own', 'move', 545, 582, { type: 'moveToTime', day, minute: 570 }],
  ['moves further from further into a step', 'move', 548, 585, { type: 'moveToTime', day, minute: 585 }],
  ['moves to no time before its day', 'move', 600, 0, { type: 'moveToTime', day, minute: 0 }],
  ['ends when the pointer says', 'end', 660, 720, { type: 'stretchToTime', edge: 'end', day, minute: 720 }],
  ['never ends before it began', 'end', 660, 60, { type: 'stretchToTime', edge: 'end', day, minute: 570 }],
  ['never begins after its end', 'start', 540, 900, { type: 'stretchToTime', edge: 'start', day, minute: 630 }],
] as const)('a meeting in the hours %s', (_case, pull, from, to, expected) => {
  // Rounds down to quarters as a grid place demands: 545 and 582 become 540 and 570, a move by 30
  // minutes. An end pulled to 60 stops at 570, two steps after the start at 540.
  const place = (minute: number) => ({ day, minute: Math.floor(minute / 15) * 15 })
  expect(planDrag(meeting, pull, place(from), place(to), zone)).toEqual(expected)
})

// Drawn to 615 it would last 15 minutes, so it is filled up to 630. Drawn back to 510 the pressed
// minute becomes the end.
test('a new entry lasts half an hour until it is drawn longer, in either direction', () => {
  const drawn = (to: number) => planNew({ day, minute: 600 }, { day, minute: to }).minutes
  expect([600, 615, 690, 510].map(drawn)).toEqual([
    { start: 600, end: 630 },
    { start: 600, end: 630 },
    { start: 600, end: 690 },
    { start: 510, end: 600 },
  ])
  expect(planNew({ day }, { day: day - 2 })).toEqual({ firstDay: day - 2, lastDay: day })
})
