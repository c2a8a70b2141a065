import { expect, test } from 'vitest'
import { withArrivedList, withMoved, withTopWorkspace } from './order'

const list = (id: number, sortOrder: number, workspaceId = 1) => ({ id, sortOrder, workspaceId })
const written = (lists: { id: number; sortOrder: number }[]) =>
  lists.map(({ id, sortOrder }) => `${id}:${sortOrder}`).join(' ')
const there = [list(2, 4.5), list(1, 2)]

test.each([
  ['last without an anchor', withArrivedList(there, list(9, 1, 2), 1), '1:2 2:4.5 9:5'],
  ['alone in an empty workspace', withArrivedList([], list(9, 7, 2), 1), '9:1'],
  ['behind its anchor', withArrivedList(there, list(9, 1, 2), 1, 1), '1:1 9:2 2:3'],
  ['first where the anchor is gone', withArrivedList(there, list(9, 1, 2), 1, 77), '9:1 1:2 2:3'],
  ['where it was when it is there already', withArrivedList(there, list(1, 2), 1), '1:2 2:4.5'],
  ['where it was when it is its own anchor', withMoved(there, { toSortId: 2, beforeAnchorId: 2 }), '1:1 2:2'],
  [
    'among equals that keep the order of their ids',
    withMoved([list(3, 0), list(2, 0), list(1, 0)], { toSortId: 3, beforeAnchorId: -1 }, 0),
    '3:0 1:1 2:2',
  ],
])('one that moves stands %s', (_case, lists, expected) => expect(written(lists)).toBe(expected))

test.each([
  [undefined, undefined, [5]],
  [[1, 5, 2], 2, [1, 2, 5]],
  [[1, 2], 77, [5, 1, 2]],
])('at the top, in %j behind %s', (ids, anchor, expected) => expect(withTopWorkspace(ids, 5, anchor)).toEqual(expected))
