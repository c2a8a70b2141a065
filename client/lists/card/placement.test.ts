/*
 * Checks the placing arithmetic with plain boxes, without any page.
 */
import { expect, test } from 'vitest'
import { placeActions, placeCard } from './placement'

const screen = { width: 1000, height: 600 }
const actions = { width: 200, height: 300 }

// In the first case 400 + 200 + 5 is below 1000, so there is room on the right. In the second, 500
// + 300 + 5 exceeds 600, so the top becomes 500 - (300 - 40) = 240.
test.each([
  ['beside the card, along its upper edge', { left: 100, top: 100, width: 300, height: 40 }, { left: 405, top: 100 }],
  ['near the bottom along its lower edge', { left: 100, top: 500, width: 300, height: 40 }, { left: 405, top: 240 }],
  ['without room there above it', { left: 600, top: 400, width: 300, height: 40 }, { left: 700, top: 95 }],
  ['or below it', { left: 600, top: 100, width: 300, height: 40 }, { left: 700, top: 145 }],
])('the actions stand %s', (_case, card, expected) => expect(placeActions(card, actions, screen)).toEqual(expected))

// The edge of 15 on both sides leaves 970 of the 1000.
test('a lifted card stays inside the window, and can be typed into', () => {
  expect(placeCard({ left: 2, top: -40, width: 2000, height: 900 }, screen)).toEqual({
    left: 15,
    top: 15,
    width: 970,
    height: 570,
  })
  expect(placeCard({ left: 50, top: 50, width: 90, height: 30 }, screen).width).toBe(200)
})
