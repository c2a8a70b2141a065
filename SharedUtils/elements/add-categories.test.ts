import { expect, test } from 'vitest'
import { addCategories } from './add-categories'

test('a name that was taken out of its field comes back as the one that entries still have', () => {
  const red = { id: 1, uuid: 'red', name: 'Red', colorHex: '#ff0000', deprecated_at: '2026-01-01' }
  const blue = { id: 2, uuid: 'blue', name: 'Blue', colorHex: '#0000ff', deprecated_at: null }
  const all = addCategories([red, blue], [' red', 'Red', 'Blue', 'Green'])
  expect(all.map(({ id, name, deprecated_at }) => [id, name, deprecated_at])).toEqual([
    [2, 'Blue', null],
    [1, ' red', null],
    [undefined, 'Red', null],
    [undefined, 'Blue', null],
    [undefined, 'Green', null],
  ])
  expect(new Set(all.map(({ uuid }) => uuid)).size).toBe(all.length)
})
