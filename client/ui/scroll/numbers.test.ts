/*
 * Checks which column `snapTarget` settles on after a swipe.
 */
import { expect, test } from 'vitest'
import { snapTarget } from './scroll-snapping'

// A swipe of 400 ends at 1000, and 1000 / 300 rounds down to 3.
test.each([
  ['80 to the left', 80, 3],
  ['more than a column to the left', 400, 3],
  ['80 to the right', -80, 1],
  ['only 40', 40, 2],
])('a swipe of %s from the third column', (_case, distance, target) =>
  expect(snapTarget(2, distance, 600 + distance, 300)).toBe(target),
)
