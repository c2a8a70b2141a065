import { expect, test } from 'vitest'
import { readQuery } from './formats'

const described = {
  limit: { type: 'number', default: 25 },
  beforeAnchorUuid: { type: ['string', 'null', 'absent'] },
  isOpen: { type: ['boolean', 'absent'] },
  filter: { type: ['object', 'null', 'absent'] },
} as const

test.each([
  ['texts as what they stand for', { limit: '3', isOpen: 'false', filter: '{"a":[1]}' }, { limit: 3, isOpen: false, filter: { a: [1] } }],
  ['null where it may be', { beforeAnchorUuid: 'null', filter: 'null' }, { limit: 25, beforeAnchorUuid: null, filter: null }],
  ['a text that looks like a number as a text', { beforeAnchorUuid: '12' }, { limit: 25, beforeAnchorUuid: '12' }],
])('an address is read: %s', (_case, given, read) => expect(readQuery(given, described)).toEqual(read))

test.each([
  ['limit', 'many'],
  ['limit', ''],
  ['isOpen', 'perhaps'],
  ['filter', '{'],
])('%s=%s is refused', (name, text) => expect(() => readQuery({ [name]: text }, described)).toThrow(expect.objectContaining({ key: 'API_VALIDATION_FAILED' })))
