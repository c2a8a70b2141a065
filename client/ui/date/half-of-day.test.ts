/*
 * Checks the hour that guessHalfOfDay makes of a typed one.
 */
import { expect, test } from 'vitest'
import { guessHalfOfDay } from './half-of-day'

// "8:30" after 19 means 20: that is 1 hour away, 8 is 11.
test.each([
  ['2:20', 2, 14, 14],
  ['8:30', 8, 19, 20],
  ['10:30', 10, 14, 10],
  ['12:30', 12, 0, 0],
  ['12:30', 12, undefined, 12],
  ['9', 9, undefined, 9],
  ['3', 3, undefined, 15],
  ['2:20 am', 2, 14, 2],
  ['오전 2:20', 2, 14, 2],
  ['14:20', 14, 9, 14],
])('a typed "%s" (%s) instead of %s:00 means %s:00', (typed, hour, before, meant) =>
  expect(guessHalfOfDay(typed, hour, before)).toBe(meant),
)
