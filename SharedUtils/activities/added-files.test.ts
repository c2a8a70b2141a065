import { expect, test } from 'vitest'
import type { Activity } from '#contract/activities'
import { withEarlierFiles } from './added-files'

test('the notice of the last file stands for those that came just before it, and for nothing else', () => {
  const change = (id: number, second: number, valueFrom: number[], valueTo: number[], more = {}) =>
    ({
      id,
      elementId: 4,
      userId: 1,
      created_at: new Date(second * 1000).toISOString(),
      changedData: { files: { valueFrom, valueTo } },
      ...more,
    }) as Activity
  const activities = [
    change(9, 1010, [1, 2, 3, 4], [1, 2, 3, 4, 5]),
    { id: 8, created_at: new Date(1009_000).toISOString() } as Activity,
    change(7, 1008, [1, 2, 3], [1, 2, 3, 4]),
    change(6, 1008, [], [7], { elementId: 5 }),
    change(5, 1000, [1, 2], [1, 2, 3]),
    change(4, 999, [1], [1, 2], { userId: 2 }),
    change(3, 100, [], [1]),
  ]
  expect([...withEarlierFiles(new Set([9]), activities)]).toEqual([9, 7, 5])
  expect([...withEarlierFiles(new Set([8, 3]), activities)]).toEqual([8, 3])
})
