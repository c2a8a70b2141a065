/*
 * Pins down what `validateParameters` accepts, fills in and refuses, down to the exact wording of
 * its messages. One table holds accepted input, the other refused input, whose thrown error
 * `faultOf` turns into its message. The tests after them cover object identity, the warning about
 * unexpected names, and messages that reveal no value. `console.warn` stays silent throughout, and
 * its recorded calls are cleared before each test.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { type Descriptions, ValidationError, validateParameters } from './validate'

const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
beforeEach(() => void vi.clearAllMocks())

function faultOf(given: unknown, descriptions: Descriptions) {
  try {
    validateParameters(given, descriptions)
  } catch (thrown) {
    expect(thrown).toBeInstanceOf(ValidationError)
    return (thrown as Error).message
  }
  // Reached only when nothing was thrown, so a case that expects a message fails instead of
  // passing unnoticed.
  return undefined
}

describe('validateParameters', () => {
  test.each<[string, object | null | undefined, Descriptions, object]>([
    ['no parameters at all', undefined, { skip: { type: 'number', default: 0 } }, { skip: 0 }],
    ['a default that is a function', null, { compare: { type: 'function', default: Math.max } }, { compare: Math.max }],
    [
      'a default for an absent value only',
      { a: undefined, b: null },
      { a: { default: 1 }, b: { type: ['null', 'number'], default: 1 } },
      { a: 1, b: null },
    ],
    ['an undefined default, whatever the type', {}, { timezone: { type: 'string', default: undefined } }, {}],
    ['absent values where they may be', {}, { a: { type: ['string', 'absent'] }, b: { type: 'any' } }, {}],
    ['a check without an answer', { a: 1 }, { a: { customCheck: () => undefined } }, { a: 1 }],
    ['one of several types', { a: Number.NaN }, { a: { type: ['string', 'NaN'] } }, { a: Number.NaN }],
    ['a single type in capitals', { a: 1 }, { a: { type: 'Number' as 'number' } }, { a: 1 }],
  ])('takes %s', (_case, given, descriptions, expected) => {
    // `toEqual` treats an undefined property like a missing one, so these cases don't tell the two
    // apart.
    expect(validateParameters(given, descriptions)).toEqual(expected)
  })

  // Defaults are filled in before the check and refused like passed values: 7 is put in for `a`,
  // then `7 < 7` gives false.
  test.each<[string, object | null, Descriptions, string]>([
    [
      'what is missing, in order',
      null,
      { a: { type: 'string' }, b: { customCheck: () => true } },
      'a is required, b is required',
    ],
    [
      'null in spite of a default',
      { a: null },
      { a: { type: 'number', default: 1 } },
      'a is not of type number. Got value: [hidden] of type object',
    ],
    [
      'an unreadable number',
      { a: Number.NaN },
      { a: { type: 'number' } },
      'a is not of type number. Got value: [hidden] of type number',
    ],
    [
      'a wrong default',
      {},
      { a: { type: ['string', 'null'], default: 1 } },
      'a is not of type string or null. Got value: [hidden] of type number',
    ],
    [
      'a default that its check refuses',
      {},
      { a: { default: 7, customCheck: (a: number) => a < 7 } },
      'a did not pass custom check. Got value: [hidden]',
    ],
    ['an unknown type', { a: 1 }, { a: { type: ['Number' as 'number'] } }, 'Unsupported type: Number'],
    ['a list in place of named fields', ['a'], {}, 'The parameters are not an object with named fields'],
  ])('refuses %s', (_case, given, descriptions, message) => {
    expect(faultOf(given, descriptions)).toBe(message)
  })

  test('keeps the object that it was given, and never changes it', () => {
    const descriptions = { name: { type: 'string' }, limit: { type: 'number', default: 25 } } as const
    // Both fields are present, so no default is needed and no copy is made. Writing to the frozen
    // object would throw.
    const whole = Object.freeze({ name: 'Mara', limit: 1, more: true })
    expect(validateParameters(whole, descriptions)).toBe(whole)
    expect(warn.mock.calls).toEqual([['You passed an unexpected parameter:', 'more']])

    // Without `limit` the default 25 has to go into a copy, since this object can't take it.
    const partial = Object.freeze({ name: 'Mara' })
    const { limit } = validateParameters(partial, descriptions)
    // Compiles only because a filled-in default is no longer optional.
    expect(limit.toFixed()).toBe('25')
  })

  test('tells no value', () => {
    // One value fails its type, the other its custom check: both messages have a place for the
    // value. The shared `moss` lets one search cover both.
    const descriptions = { password: { type: 'number' }, code: { type: 'string', customCheck: () => false } } as const
    expect(faultOf({ password: 'moss-42', code: 'moss-43' }, descriptions)).not.toContain('moss')
  })
})
