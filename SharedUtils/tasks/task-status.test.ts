/*
 * Checks which status a task gets at a given moment, from the raw entry down to the id of the
 * status. The helper fixes the two fields and takes New York as the usual zone, so the rows differ
 * only in moment and entry. Moments one millisecond apart at midnight pin where a day begins and
 * ends. The polyfill is imported first because imports run in order: the modules after it find a
 * global `Temporal`.
 */
import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import { getTaskStatusForEntry } from './task-status'

const done = { id: 3, uuid: 'c', name: '', colorHex: '' }
const taskData = {
  listElement: { id: 2, uuid: 'f-2', listId: 1, name: '', elementcategory: 6 },
  listElementKey: 'f-2_categories',
  done,
} as const
const statusAt = (now: string, entry: object, timezone = 'America/New_York') =>
  getTaskStatusForEntry({ entry, dateElement: { uuid: 'f-1' }, taskData, now: Date.parse(now), timezone }).id

const mondayToWednesday = { 'f-1_date': '2031-03-03', 'f-1_endDate': '2031-03-05', 'f-1_hasTime': false }
/**
 * 09:00 in New York and 23:00 in Tokyo, Monday in both.
 */
const mondayMorning = { 'f-1_date': '2031-03-03T14:00:00.000Z', 'f-1_hasTime': true }

test.each([
  ['before it begins', '2031-03-02T23:59:59.999-05:00', mondayToWednesday, 'upcoming'],
  ['on its first day', '2031-03-03T00:00:00.000-05:00', mondayToWednesday, 'dueToday'],
  ['on its last day', '2031-03-05T23:59:59.999-05:00', mondayToWednesday, 'dueToday'],
  ['after its last day', '2031-03-06T00:00:00.000-05:00', mondayToWednesday, 'overdue'],
  ['later on its day', '2031-03-03T23:00:00.000-05:00', mondayMorning, 'dueToday'],
  ['without a date', '2031-03-03T12:00:00.000Z', {}, 'unscheduled'],
  ['done long ago', '2031-12-31T12:00:00.000Z', { ...mondayMorning, 'f-2_categories': [3] }, 'completed'],
  ['done without a date', '2031-12-31T12:00:00.000Z', { 'f-2_categories': [3] }, 'completed'],
  ['done and something else', '2031-03-04T12:00:00.000Z', { ...mondayMorning, 'f-2_categories': [3, 2] }, 'overdue'],
])('a task %s', (_case, now, entry, status) => expect(statusAt(now, entry)).toBe(status))

test('it is today where the user lives', () => {
  // Now is 05:00 on Tuesday in Tokyo, but 15:00 on Monday in New York, where this entry would
  // still be due today.
  expect(statusAt('2031-03-03T20:00:00.000Z', mondayMorning, 'Asia/Tokyo')).toBe('overdue')
})
