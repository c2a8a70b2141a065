import { expect, test } from 'vitest'
import { firstSegmentsOf } from './first-segments'

test('each first part of an address stands there once, short ones first, and what no link opens is left out', () => {
  const paths = [
    '/lists/:id',
    '/c/:listShortId/i/:entry',
    '/C2',
    '/c/:listShortId',
    '/msteams',
    '/:any',
    null,
    '/home?a',
  ]
  expect(firstSegmentsOf(paths.map((path, index) => ({ name: String(index), path })))).toEqual([
    'c',
    'C2',
    'home',
    'lists',
  ])
})
