import './all'
import { expect, test, vi } from 'vitest'
import { type Descriptions, ValidationError, validateParameters } from '#shared/utils/validate'
import { allActions, findRequest } from './define'

const faultOf = (given: object, descriptions: Descriptions): string => {
  try {
    validateParameters(given, descriptions)
    return ''
  } catch (thrown) {
    // A check that stumbles over what it is given would be taken for a fault of the server.
    expect(thrown, JSON.stringify(Object.keys(descriptions))).toBeInstanceOf(ValidationError)
    return (thrown as Error).message
  }
}

const secret = 'moss-42'
const odd = [null, secret, 42.5, true, [secret], { [secret]: secret, filter: secret }, { AND: { TERMS: [secret] } }]

test('whatever is sent, one error names each field that is wrong, and no value', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(allActions().length).toBeGreaterThan(20)
  for (const [name, { identifiers, payload }] of allActions()) {
    for (const descriptions of [identifiers, payload ?? {}]) {
      for (const value of odd) {
        const given = Object.fromEntries(Object.keys(descriptions).map(field => [field, value]))
        const message = faultOf(given, descriptions)
        expect(message, name).not.toContain(secret)
        const wrong = Object.entries(descriptions).flatMap(([field, description]) =>
          faultOf({ [field]: value }, { [field]: description }) ? [field] : [],
        )
        expect(message.split(', ').filter(Boolean).length, `${name}: ${message}`).toBe(wrong.length)
        for (const field of wrong) expect(message, name).toContain(`${field} `)
      }
    }
  }
})

test('a filter that can’t be read is refused with the rest of the request', () => {
  const { body = {} } = findRequest('POST lists/:listAllId/entries/filter') ?? {}
  expect(faultOf({ filter: { AND: { TERMS: secret } }, limit: secret, skip: 0 }, body)).toBe(
    'filter did not pass custom check. Got value: [hidden], limit is not of type number. Got value: [hidden] of type string',
  )
})
