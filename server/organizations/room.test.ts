import { expect, test } from 'vitest'
import { requireRoom } from './room'

test.each([
  ['a new one', { held: 4_990_000, before: 0, after: 9000 }, true],
  ['a new one that is too much', { held: 4_990_000, before: 0, after: 11_000 }, false],
  ['one that grows too much', { held: 4_999_000, before: 5000, after: 7000 }, false],
  ['of far too much, one that grows a little', { held: 50_000_000, before: 5000, after: 7000 }, true],
  ['of far too much, a long one', { held: 50_000_000, before: 180_000, after: 180_001 }, false],
  ['of far too much, a long one that shrinks', { held: 50_000_000, before: 180_000, after: 170_000 }, true],
  ['of far too much, a new one', { held: 50_000_000, before: 0, after: 100 }, false],
])('there is room for %s: %o', (_case, bytes, isLet) => {
  if (isLet) requireRoom(bytes)
  else expect(() => requireRoom(bytes)).toThrow(expect.objectContaining({ key: 'API_LIMIT_EXCEEDED' }))
})
