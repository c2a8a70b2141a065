import { expect, test } from 'vitest'
import { rowsOf, withHeldRow } from './row-source'

test('nothing stands above the first place, also while a row is held elsewhere', () => {
  const rows = rowsOf(
    ['a', 'b', 'c'].map(key => ({ key })),
    'key',
  )
  const keysOf = (to: number) => {
    const held = withHeldRow(rows, { row: { key: 'b' }, to })
    return [-1, 0, 1, 2, 3].map(index => held.at(index)?.key)
  }
  expect(keysOf(-1)).toEqual([undefined, 'a', 'c', undefined, undefined])
  expect(keysOf(0)).toEqual([undefined, 'b', 'a', 'c', undefined])
})
