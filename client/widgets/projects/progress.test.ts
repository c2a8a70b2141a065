import { expect, test } from 'vitest'
import { readProgress } from './progress'

const stages = [
  { key: 'todo', resourceRole: 'todo' },
  { key: 'doing' },
  { key: 'review' },
  { key: 'done', resourceRole: 'done' },
] as const

test.each([
  ['nothing is begun', { todo: 20 }, 'todo 20 at 0'],
  [
    'some is done',
    { todo: 9, doing: 3, review: 1, done: 3 },
    'done 3 at 100, review 1 at 60, doing 3 at 25, todo 9 at 0',
  ],
  ['a task has no stage', { none: 2, done: 1 }, 'done 1 at 100, none 2 at 0'],
  ['there is no task', {}, ''],
])('a bar where %s', (_case, sizes: Record<string, number>, expected) => {
  const pieces = readProgress(stages, key => sizes[key ?? 'none'])
  expect(pieces.map(({ key, size, strength }) => `${key ?? 'none'} ${size} at ${strength}`).join(', ')).toBe(expected)
})
