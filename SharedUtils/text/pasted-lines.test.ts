import { expect, test } from 'vitest'
import { splitPastedLines } from './pasted-lines'

test.each([
  ['Milk\r\nBread\n \nEggs ', ['Milk', 'Bread', 'Eggs']],
  ['- Milk\n  two litres\n- Bread', ['Milk\n  two litres', 'Bread']],
  ['one line', ['one line']],
])('%j has the entries %j', (pasted, entries) => expect(splitPastedLines(pasted)).toEqual(entries))
