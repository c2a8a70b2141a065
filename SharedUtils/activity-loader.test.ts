import { expect, test } from 'vitest'
import { getValidationForActivityLoader } from './activity-loader'
import { validateParameters } from './validate'

test('activities load by pages of 25, and only with a filter that exists', () => {
  expect(validateParameters({}, getValidationForActivityLoader())).toEqual({ filter: 0, skip: 0, limit: 25, loadFromCache: false })
  expect(() => validateParameters({ filter: 7 }, getValidationForActivityLoader())).toThrow('filter did not pass custom check')
})
