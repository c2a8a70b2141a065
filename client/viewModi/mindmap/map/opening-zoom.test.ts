/*
 * Pins both limits of the opening zoom and either side that can bind: 1000 / 1250 and 800 / 1000
 * give 0.8, 1000 / 9000 is raised to 0.6.
 */
import { expect, test } from 'vitest'
import { findOpeningZoom } from './opening-zoom'

const sight = { width: 1000, height: 800 }

test.each([
  ['a small map at full size', { width: 400, height: 300 }, 1],
  ['a wide one as a whole', { width: 1250, height: 300 }, 0.8],
  ['a high one as a whole', { width: 400, height: 1000 }, 0.8],
  ['a large one so that it can be read', { width: 9000, height: 300 }, 0.6],
])('opens %s', (_case, extent, zoom) => {
  expect(findOpeningZoom(extent, sight)).toBe(zoom)
})
