import { expect, test } from 'vitest'
import { aField } from '#shared/entries/testing'
import { readCopiedValues } from './clipboard'

const owner = aField('Persons', 'owner')
const copied = (values: unknown, elementUuid = 'owner') => JSON.stringify({ elementUuid, values })

test.each([
  ['its own values', copied([{ owner_persons: [1, 2] }, { owner_persons: null }]), 2],
  ['those of another field', copied([{ owner_persons: [1] }], 'due'), 0],
  ['a value of another kind, and values beside it', copied([{ owner_persons: 'Mara', title_text: 'Mine now' }]), 0],
  ['what follows from others', copied([{ owner_persons_sort: [{ id: 1 }] }]), 0],
  ['no list', copied({ owner_persons: [1] }), 0],
  ['no text of ours', 'Mara', 0],
])('a field takes from the clipboard only what it could hold: %s', (_case, text, count) => {
  const values = readCopiedValues(text, owner)
  expect(values).toHaveLength(count)
  expect(values.flatMap(Object.keys).every(key => key === 'owner_persons')).toBe(true)
})
