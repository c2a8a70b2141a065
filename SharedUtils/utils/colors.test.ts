/*
 * Checks colour changes by exact text, since notation, spacing and kept transparency are part of
 * the result.
 */
import { expect, test } from 'vitest'
import { getDarkerColor, getLighterColor, getTransparentColor, HSLToHex } from './colors'

// Ratios become whole steps of 256: 0.1 is 26, so "aa", 170, darkens to 144, "90". Channels stop
// at 0 and 255, as 240 + 51 does. A hue of 360 lies behind the last sector and gives black.
test.each([
  ['darker, short', getDarkerColor('#abc', 0.1), '#90a1b2'],
  ['darker, down to black', getDarkerColor(' 2040F0 ', 0.25), '#0000b0'],
  ['lighter', getLighterColor('rgb(90, 120, 240)', 0.2), 'rgb(141, 171, 255)'],
  ['lighter, keeps its transparency', getLighterColor('RGBA( 0,1 , 2, .50 )', 0.5), 'rgba(128, 129, 130, .50)'],
  ['lighter, a name', getLighterColor('red', 0.5), 'red'],
  ['transparent, short', getTransparentColor('#abc', 0.7), '#aabbccb3'],
  ['transparent, had been so before', getTransparentColor('#aabbcc80', -1), '#aabbcc00'],
  ['transparent, rgb', getTransparentColor('rgba(1, 2, 3, 0.2)', 0.7), 'rgba(1, 2, 3, 0.7)'],
  ['transparent, a name', getTransparentColor('red'), 'rgba(0, 0, 0, 1)'],
  ['green', HSLToHex(120, 100, 25), '#008000'],
  ['blue and a little red', HSLToHex(270, 50, 40), '#663399'],
  ['past the circle', HSLToHex(360, 100, 50), '#000000'],
])('%s', (_case, color, expected) => {
  expect(color).toBe(expected)
})
