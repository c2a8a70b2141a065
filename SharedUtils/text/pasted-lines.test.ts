/*
 * Checks how copied text is split into cells, written back, shown to people and made into entries
 * of a list. holdsCells steers the last step: it decides whether splitPastedLines reads rows of
 * cells or plain lines.
 */
import { expect, test } from 'vitest'
import {
  copiedValuesType,
  holdsCells,
  splitPastedCells,
  splitPastedLines,
  writeCellsPlainly,
  writeCopiedCells,
} from './pasted-lines'

/**
 * Given only a text, holdsCells can say yes only because of a tab in it.
 */
const pasted = (text: string, html = '', values = '') => {
  const data = new Map([
    ['text/plain', text],
    ['text/html', html],
    [copiedValuesType, values],
  ])
  return { getData: (type: string) => data.get(type) ?? '' }
}
/**
 * Left unclosed, since holdsCells looks for no more than an opening tag.
 */
const sheet = '<table><tr><td>'

// Quotes enclose a cell only if a tab, a line end or the end of the text follows the closing one.
// After "Bag" comes a blank, so its quotes stay.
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
})

// For "7" and an empty cell the text ends in two line ends: splitting drops one, and the other
// still opens the empty row.
test.each([[['7', '', '9']], [['7', '']], [['one\ntwo', '"quoted"', 'a\tb']]])('copied cells come back: %j', texts => {
  expect(splitPastedCells(writeCopiedCells(texts))).toEqual(texts.map(text => [text]))
})

// Line ends within a cell become blanks only in rows of several cells. In the last case no cell
// needs quotes, so the text stays as copied, with its own.
test.each([
  ['"Bread\r\nand rolls"\t1\r\nMilk\t2\r\n', 'Bread and rolls\t1\nMilk\t2'],
  ['"Bread\nand rolls"\n"""Milk"""', 'Bread\nand rolls\n"Milk"'],
  ['"Milk"\tshe said\r\n', '"Milk"\tshe said'],
])('cells %j are read by people as %j', (copied, read) => expect(writeCellsPlainly(copied)).toBe(read))

test('several lines are cells where a table was copied, and else one text', () => {
  const address = 'Harbour Street 5\n20457 Hamburg'
  expect([holdsCells(pasted(address)), holdsCells(pasted(address, '<p>Harbour</p>'))]).toEqual([false, false])
  expect([holdsCells(pasted('a\t1\nb\t2')), holdsCells(pasted('a\nb', sheet))]).toEqual([true, true])
})

// The first line decides whether there is a list. Below "To buy:" each line is an entry that
// merely loses its bullet, but after a leading "•" the line "two litres" joins the item above it.
test.each([
  ['lines', pasted('Milk\r\nBread\n \nEggs '), ['Milk', 'Bread', 'Eggs']],
  ['a list', pasted('- Milk\n  two litres\n- Bread'), ['Milk\n  two litres', 'Bread']],
  ['a list of a mail', pasted('•\tMilk\r\n  two litres\r\n•\tBread'), ['Milk\n  two litres', 'Bread']],
  ['a list below its heading', pasted('To buy:\n • Milk\n • Bread'), ['To buy:', 'Milk', 'Bread']],
  ['one line', pasted('one line'), ['one line']],
  [
    'rows, with a cell of two lines',
    pasted('Milk\t2\r\n"Bread\nand ""rolls"""\t1\r\n'),
    ['Milk\t2', 'Bread\nand "rolls"\t1'],
  ],
  ['a column of a spreadsheet', pasted('"Milk\nand tea"\nBread', sheet), ['Milk\nand tea', 'Bread']],
  ['a column of ours', pasted('"Milk\nand tea"\nBread', '', '{"values":[{},{}]}'), ['Milk\nand tea', 'Bread']],
  ['somebody who is quoted', pasted('"Milk\nand tea"\nBread'), ['"Milk', 'and tea"', 'Bread']],
])('the entries of a pasted text: %s', (_case, data, entries) => expect(splitPastedLines(data)).toEqual(entries))
