import './all'
import { expect, test, vi } from 'vitest'
import { type Description, type Descriptions, ValidationError, validateParameters } from '#shared/utils/validate'
import { allActions, allRequests, findRequest } from './define'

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

/** Files are handed over inside a page, and never sent as a value. */
const isFile = (name: string) => /^file$/i.test(name)

function findOpenFields(descriptions: Descriptions): string[] {
  const isOpen = ({ type, items, fields, values, isAnyJson }: Description) => {
    const types = [type ?? []].flat()
    return (types.includes('array') && !items) || (types.includes('object') && !fields && !values && !isAnyJson)
  }
  return Object.entries(descriptions).flatMap(([name, description]) => {
    const inner = findOpenFields({ ...description.fields, ...(description.items && { items: description.items }) })
    return (isOpen(description) && !isFile(name)) || inner.length ? [name, ...inner] : []
  })
}

test('whatever the server takes says what its lists and objects hold: items, fields, values or isAnyJson', () => {
  const taken = [
    ...allActions().map(([name, { identifiers, payload }]) => [name, { ...identifiers, ...payload }] as const),
    ...allRequests().map(([name, { query, body }]) => [name, { ...query, ...body }] as const),
  ]
  const open = taken.map(([name, descriptions]) => [name, findOpenFields(descriptions)] as const)
  expect(Object.fromEntries(open.filter(([, fields]) => fields.length))).toEqual({})
})

test('a filter that can’t be read is refused with the rest of the request', () => {
  const { body = {} } = findRequest('POST lists/:listAllId/entries/filter') ?? {}
  expect(faultOf({ filter: { AND: { TERMS: secret } }, limit: secret, skip: 0 }, body)).toBe(
    'filter did not pass custom check. Got value: [hidden], limit is not of type number. Got value: [hidden] of type string',
  )
})
