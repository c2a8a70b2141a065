import { expect, test } from 'vitest'
import { aField } from '#shared/entries/testing'
import { readCopiedValues } from './clipboard'
import { splitPastedCells, writeCopiedCell } from './pasted-cells'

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

test.each([
  [
    'cells, with a line end behind the last',
    'Bag\t12\r\nBox\t\r\n',
    [
      ['Bag', '12'],
      ['Box', ''],
    ],
  ],
  ['a cell with lines and quotes', '"Bag\n""new"""\t1\nBox', [['Bag\n"new"', '1'], ['Box']]],
  ["a quote that is only a word's", '"Bag" for beans\n"Box', [['"Bag" for beans'], ['"Box']]],
])("a spreadsheet's text is split into its cells: %s", (_case, pasted, cells) => {
  expect(splitPastedCells(pasted)).toEqual(cells)
  const written = cells.map(row => row.map(writeCopiedCell).join('\t')).join('\n')
  expect(splitPastedCells(written)).toEqual(cells)
})
