/*
 * Compares what the shared date cases find with what they expect, with console warnings silenced.
 */
import { expect, test, vi } from 'vitest'
import { dateCases, expectedIn, foundIn } from './dates.cases'

test('dates mean the same in a browser, with its own date library', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(foundIn(dateCases)).toEqual(expectedIn(dateCases))
})
