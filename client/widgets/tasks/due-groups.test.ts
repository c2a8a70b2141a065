import { expect, test } from 'vitest'
import { dueGroupOf } from './due-groups'

const today = 20_000

test.each([
  ['ended yesterday', { first: today - 3, last: today - 1 }, 'overdue'],
  ['began before and goes on', { first: today - 3, last: today + 9 }, 'today'],
  ['ends today', { first: today, last: today }, 'today'],
  ['begins tomorrow', { first: today + 1, last: today + 30 }, 'tomorrow'],
  ['begins in six days', { first: today + 6, last: today + 6 }, 'upcoming'],
  ['begins in a week', { first: today + 7, last: today + 7 }, 'later'],
  ['has no date', null, 'undated'],
] as const)('a task that %s', (_case, span, group) => {
  expect(dueGroupOf(span, today)).toBe(group)
})
