/*
 * Checks where keys, a text taken over and a removal lead in a small table of two groups and three
 * columns. Each case starts from one cell, written as row and column, and feeds the result of one
 * key into the next. The outcome is written as the cell with the keyboard, followed by the entries
 * in its range.
 */
import { expect, test } from 'vitest'
import { rowsOf } from '#client/ui'
import {
  type CellLayout,
  type CellRange,
  cellBelow,
  cellBeside,
  firstCell,
  keysInRange,
  moveSelection,
  oneCell,
} from './cell-selection'

/** Two groups: `a1 a2 a3 +a` and `b1 b2 +b`, each below its title. */
const keys = ['head', 'A', 'a1', 'a2', 'a3', '+a', 'B', 'b1', 'b2', '+b', 'foot']
const layout: CellLayout<{ key: string }> = {
  rows: rowsOf(
    keys.map(key => ({ key })),
    'key',
  ),
  kindOf: ({ key }) => (/^[ab]\d$/.test(key) ? 'entry' : key.startsWith('+') ? 'add' : 'other'),
  // Both a1 and +a give the group a, while the title A stays a group of its own.
  groupOf: ({ key }) => key.replace(/\W|\d/g, ''),
  columnKeys: ['x', 'y', 'z'],
}

/** `Ctrl+Shift+ArrowDown`, several after each other. */
function press(cell: string, ...pressed: string[]): string {
  const [rowKey = '', columnKey = ''] = cell.split(' ')
  let range: CellRange = oneCell({ rowKey, columnKey })
  for (const each of pressed) {
    const names = each.split('+')
    const event = {
      key: names.at(-1) as string,
      shiftKey: names.includes('Shift'),
      isCommand: names.includes('Ctrl'),
      isRightToLeft: false,
    }
    // A key that selects nothing gives undefined, and the range stays.
    range = moveSelection(range, event, layout) ?? range
  }
  return `${range.rowKey} ${range.columnKey}: ${keysInRange(layout, range)}`
}

// Ctrl+ArrowDown goes to the last entry of the table, b2, but with Shift it stops at a3, the end
// of the group. ArrowDown from b2 reaches +b, which is no entry and so leaves the list of keys
// empty; Tab takes entries only and stays on b2.
test.each([
  ['a3 y', ['ArrowDown'], 'b1 y: b1'],
  ['a1 y', ['ArrowUp'], 'a1 y: a1'],
  ['b2 y', ['ArrowDown'], '+b y: '],
  ['a2 y', ['Ctrl+ArrowDown'], 'b2 y: b2'],
  ['a1 y', ['Shift+ArrowDown', 'Shift+ArrowDown'], 'a1 y: a1,a2,a3'],
  ['a1 y', ['Shift+ArrowDown', 'Shift+ArrowDown', 'Shift+ArrowUp'], 'a1 y: a1,a2,a3'],
  ['a2 y', ['Shift+ArrowDown', 'Shift+ArrowUp'], 'a2 y: a2'],
  ['a3 y', ['Shift+ArrowDown'], 'a3 y: a3'],
  ['a3 y', ['Shift+ArrowUp', 'Shift+ArrowUp'], 'a3 y: a1,a2,a3'],
  ['a1 y', ['Ctrl+Shift+ArrowDown'], 'a1 y: a1,a2,a3'],
  ['a1 y', ['Shift+ArrowDown', 'ArrowRight'], 'a1 z: a1,a2'],
  ['a1 y', ['Shift+ArrowDown', 'ArrowDown'], 'a2 y: a2'],
  ['a1 z', ['ArrowRight'], 'a1 z: a1'],
  ['a1 x', ['Ctrl+ArrowRight'], 'a1 z: a1'],
  ['a3 z', ['Tab'], 'b1 x: b1'],
  ['b1 x', ['Shift+Tab'], 'a3 z: a3'],
  ['b2 z', ['Tab'], 'b2 z: b2'],
])('from %s, %j leads to %s', (cell, pressed, expected) => expect(press(cell, ...pressed)).toBe(expected))

test('a text taken over leads to the row below, also to the one that adds the next entry', () => {
  const below = (rowKey: string) => cellBelow(layout, { rowKey, columnKey: 'x' }).rowKey
  expect([below('a1'), below('a3'), below('+a')]).toEqual(['a2', '+a', '+a'])
  expect(firstCell(layout)).toEqual({ rowKey: 'a1', columnKey: 'x', endKey: 'a1' })
})

// The row behind the range is tried first, then the one before it, then entries farther down and
// at last farther up. Around a1 to a3 are only +a and the title A, so b1 is next.
test.each([
  ['one cell', 'a1', 'a1', 'a2'],
  ['a range that was drawn upwards', 'a3', 'a2', 'a1'],
  ['the last of a group', 'b2', 'b2', 'b1'],
  ['a whole group', 'a1', 'a3', 'b1'],
  ['the whole last group', 'b1', 'b2', 'a3'],
])('behind %s the keyboard goes on beside it', (_case, rowKey, endKey, next) =>
  expect(cellBeside(layout, { rowKey, endKey, columnKey: 'x' })?.rowKey).toBe(next),
)
