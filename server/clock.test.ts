import { expect, test } from 'vitest'
import { madeAt, makeClock } from './clock'
import tables from './core/writes.tables'
import { migrate, openDatabase } from './database'

test('each time is later than the one before, also after a restart', () => {
  const database = openDatabase(':memory:')
  migrate(database, [tables])
  const clock = makeClock(database)
  const times = Array.from({ length: 500 }, clock.next)
  clock.save()
  times.push(makeClock(database).next())
  expect(times).toEqual([...new Set(times)].sort())
})

const now = '2031-03-03T10:00:00.000Z'
test.each([
  ['made offline last week', '2031-02-24T08:00:00+01:00', '2031-02-24T07:00:00.000Z'],
  ['by a clock that is ahead', '2031-03-04T10:00:00.000Z', now],
  ['at no time', 'yesterday', now],
  ['without a time', undefined, now],
])('something %s was made then, but never in the future', (_case, given, time) => expect(madeAt(given, now)).toBe(time))
