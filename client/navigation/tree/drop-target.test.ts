/*
 * Checks where a row of the navigation tree may go, on one small tree that all tables share and
 * only read. The tables cover a pointer with a sideways distance, a pointer at a height within a
 * row, the arrow keys and the steps of the menu. They refer to nodes by name: node looks one up,
 * and say turns the target that comes back into text such as "A: after b".
 */
import { expect, test } from 'vitest'
import {
  type DropTarget,
  findDropTarget,
  findDropTargetAt,
  findSlots,
  findSteps,
  placeOf,
  slotOf,
  stepFrom,
} from './drop-target'
import { buildTree, liesIn, shownNodes, type TreeNode, type TreeWorkspace } from './nodes'

/**
 * Push returns the new length, so ids start at 1 and names[id - 1] leads back to the name. Inner
 * calls run first: A1 gets 1, x 2, A2 3, and only then A gets 4.
 */
const names: string[] = []
const idOf = (name: string) => names.push(name)
const workspace = (name: string, workspaces: TreeWorkspace[] = [], lists: string[] = [], resourceType = 'folder') =>
  ({
    id: idOf(name),
    name,
    resourceType,
    workspaces,
    lists: lists.map((name, sortOrder) => ({ id: idOf(name), name, sortOrder })),
  }) as unknown as TreeWorkspace

// Capitals are workspaces, the others lists.
const tree = buildTree([
  workspace('A', [workspace('A1', [], ['x']), workspace('A2')], ['a', 'b']),
  workspace('B', [], ['c']),
  workspace('Doc', [], [], 'document'),
  workspace('Memo', [], [], 'document'),
  workspace('Board', [], [], 'viewContainer'),
])
/**
 * Names have to be unique, as the first match wins. A misspelt one gives undefined in spite of the
 * cast.
 */
const node = (name: string) => [...tree.byKey.values()].find(({ resource }) => resource.name === name) as TreeNode
/**
 * Null and undefined pass through as they are, so a table can expect null. At the top the index
 * becomes -1, which finds no name and gives "top".
 */
const say = (target: DropTarget | null | undefined) =>
  target &&
  `${names[(target.parentWorkspaceId ?? 0) - 1] ?? 'top'}: ${target.beforeAnchorId < 0 ? 'first' : `after ${names[target.beforeAnchorId - 1]}`}`

// A level is 34 px and halves round up: 16 px is no level, 17 px is one, -17 px is still none and
// -18 px is one outwards. 300 px is cut to the deepest level possible there.
test.each([
  ['B', 'A', 16, 'top: after A'],
  ['B', 'A', 17, 'A: first'],
  ['B', 'A', 300, 'A: first'],
  ['A1', 'A1', -17, null],
  ['A1', 'A1', -18, 'top: after A'],
  ['A1', 'A1', 100, null],
  ['A1', undefined, 0, 'top: first'],
  ['B', 'a', 34, 'A: after A2'],
  ['A2', 'a', 0, 'A: after A1'],
  ['B', 'x', 34, 'A: after A1'],
  ['B', 'x', 68, 'A1: first'],
  ['B', 'x', 0, 'top: after A'],
  ['A', 'A1', 68, null],
  ['B', 'Doc', 0, null],
  ['Doc', 'Board', 0, null],
  ['Memo', 'Doc', 34, 'Doc: first'],
  ['a', 'c', 0, 'B: after c'],
  ['a', 'B', 0, 'B: first'],
  ['b', 'b', 0, 'A: after a'],
  ['a', 'Doc', 0, null],
  ['a', undefined, 0, null],
])('%s dragged over %s, %i px sideways, goes to %s', (dragged, over, sideways, expected) => {
  expect(say(findDropTarget(tree, node(dragged), over ? node(over) : undefined, sideways))).toBe(expected)
})

// Below 0.25 the place above the row is meant, from 0.75 the one below it, and between them the
// row itself.
test.each([
  ['B', 'A', 0.1, 'top: first'],
  ['B', 'A', 0.5, 'A: first'],
  ['B', 'A', 0.9, 'top: after A'],
  ['A1', 'B', 0.1, 'A: after A2'],
  ['Memo', 'Board', 0.5, null],
  ['a', 'b', 0.1, 'A: first'],
  ['b', 'a', 0.1, 'A: first'],
  ['c', 'B', 0.1, 'A: after b'],
  ['a', 'c', 0.1, 'B: first'],
  ['a', 'c', 0.9, 'B: after c'],
])('%s dragged to the row %s, %d of its height from above, goes to %s', (dragged, row, height, expected) => {
  const moved = node(dragged)
  // The function expects rows without the dragged one and its contents, because it takes the row
  // before the pointer as the neighbour.
  const rows = shownNodes(tree.top, () => true).filter(row => !liesIn(row, moved))
  const target = findDropTargetAt(tree, rows, moved, { row: node(row), height, sideways: 0 })
  expect(say(target)).toBe(expected)
})

const arrows = {
  '↑': { y: -1, forwards: 0 },
  '↓': { y: 1, forwards: 0 },
  '←': { y: 0, forwards: -1 },
  '→': { y: 0, forwards: 1 },
}

// A key with no slot in its direction leaves the slot as it is. With B closed, the first ↓ takes a
// behind b, the second into B, and the third changes nothing.
test.each([
  ['a', '↓', '', 'A: after b'],
  ['a', '↓↓', '', 'B: first'],
  ['a', '↓↓↓↓↓', '', 'B: after c'],
  ['a', '↓↓↓', 'B', 'B: first'],
  ['a', '→', '', 'A2: first'],
  ['a', '↑', '', 'A1: after x'],
  ['A1', '↓', '', 'A: after A2'],
  ['A1', '↓→', '', 'A2: first'],
  ['A1', '↑', '', 'top: first'],
  ['B', '↑', 'A', 'top: first'],
  ['B', '→', 'A', 'A: first'],
  ['B', '→←', 'A', 'top: after A'],
  ['B', '↓→', '', 'top: after Doc'],
  ['Memo', '→', '', 'Doc: first'],
])('%s lifted, then %s (closed: %s), goes to %s', (name, keys, closed, expected) => {
  const moved = node(name)
  const rows = shownNodes(tree.top, ({ id }) => names[id - 1] !== closed).filter(row => !liesIn(row, moved))
  const slots = findSlots(tree, rows, moved)
  const reached = [...keys].reduce(
    (slot, key) => stepFrom(slot, slots, arrows[key as '↑']),
    slotOf(tree, rows, moved, placeOf(tree, moved)),
  )
  expect(say(reached)).toBe(expected)
})

// On the way out a list becomes the first in the workspace around, while a workspace lands
// directly behind the one it leaves: x goes to "A: first", A2 to "top: after A".
test.each([
  ['a', { down: 'A: after b', in: 'A2: first' }],
  ['b', { up: 'A: first', in: 'A2: first' }],
  ['x', { out: 'A: first' }],
  ['A2', { up: 'A: first', in: 'A1: first', out: 'top: after A' }],
  ['B', { up: 'top: first', down: 'top: after Doc', in: 'A: after A2' }],
  ['Board', { up: 'top: after Doc' }],
])('the menu of %s offers %o', (name, expected) => {
  // toEqual ignores undefined properties, so a way missing from the table must not be offered.
  expect(
    Object.fromEntries(Object.entries(findSteps(tree, node(name))).map(([way, target]) => [way, say(target)])),
  ).toEqual(expected)
})
