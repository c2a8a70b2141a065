import { expect, test } from 'vitest'
import { wheelWay } from './custom-scrolling'
import { snapTarget } from './scroll-snapping'
import { handleOf, offsetAfterDrag, offsetAtPointer } from './scrollbar-handle'

test.each([
  ['the longer way wins', { deltaX: 3, deltaY: 10 }, { x: 0, y: 10 }],
  ['with Shift it goes sideways', { deltaX: 3, deltaY: 10, shiftKey: true }, { x: 10, y: 0 }],
  ['lines are ten pixels', { deltaX: 0, deltaY: 3, deltaMode: 1 }, { x: 0, y: 30 }],
  ['as far both ways: down', { deltaX: 5, deltaY: 5 }, { x: 0, y: 5 }],
])('a wheel: %s', (_case, event, way) => expect(wheelWay({ deltaMode: 0, shiftKey: false, ...event })).toEqual(way))

test.each([
  [500, 5000, 0, { size: 50, offset: 0 }],
  [500, 5000, 4500, { size: 50, offset: 446 }],
  [500, 600, 0, { size: 413, offset: 0 }],
  [40, 400, 100, { size: 50, offset: 0 }],
])('of %i px from %i px, scrolled by %i, the handle is %o', (viewportSize, canvasSize, offset, handle) => {
  expect(handleOf({ viewportSize, canvasSize }, offset)).toEqual(handle)
})

test('the handle follows the pointer, and a press beside it centres it there', () => {
  expect(offsetAfterDrag(500, 5000, { at: 20, scrollOffset: 100 }, 50)).toBe(400)
  expect(offsetAtPointer(500, 5000, 125)).toBe(1000)
})

test.each([
  ['80 to the left', 80, 3],
  ['more than a column to the left', 400, 3],
  ['80 to the right', -80, 1],
  ['only 40', 40, 2],
])('a swipe of %s from the third column', (_case, distance, target) =>
  expect(snapTarget(2, distance, 600 + distance, 300)).toBe(target),
)
