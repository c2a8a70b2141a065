/*
 * Checks that `validateParameters` fills an empty object with the loader's defaults, and that its
 * `customCheck` turns down a filter such as 7 by throwing.
 */
import { expect, test } from 'vitest'
import { validateParameters } from '../utils/validate'
import { getValidationForActivityLoader } from './activity-loader'

test('activities load by pages of 25, and only with a filter that exists', () => {
  expect(validateParameters({}, getValidationForActivityLoader())).toEqual({
    filter: 0,
    skip: 0,
    limit: 25,
    loadFromCache: false,
  })
  expect(() => validateParameters({ filter: 7 }, getValidationForActivityLoader())).toThrow(
    'filter did not pass custom check',
  )
})
