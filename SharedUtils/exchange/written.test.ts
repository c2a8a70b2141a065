import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import type { ListElement } from '#contract/lists'
import { aField } from '../entries/testing'
import { findNotation } from './find-notation'
import { readColumn } from './read-column'
import { readForField } from './read-for-field'
import { dateCases, numberCases, type WrittenCase, writers } from './written.cases'

/** As a file, a paste or a conversion of a single text. */
function read({ writer, text }: WrittenCase<unknown>, element: ListElement, isSeen: boolean) {
  const notation = findNotation([[text]], { ...writers[writer], isSeen })
  return readForField([text], { element, notation }).values[0]
}

test.each(numberCases)('$writer "$text" is the number $value', written => {
  const element = aField('Number', 'f', written)
  const numbers = [true, false].map(isSeen => read(written, element, isSeen)?.number)
  expect(numbers).toEqual([written.value, written.value])
})

test.each(dateCases)('$writer "$text" is the date $value', written => {
  const { value, isShort } = written
  const whole = value && { endDate: null, duration: null, hasTime: value.date?.includes('T'), ...value }
  const dates = [true, false].map(isSeen => read(written, aField('Date', 'f'), isSeen))
  expect(dates).toEqual([whole, isShort ? undefined : whole])
})

test('a long text takes no longer than many short ones', () => {
  const cells = ['1', ' ', '-', '9:', '1 1', '"a', '1.', 'a.', '万1', '€ '].map(part => `1${part.repeat(100_000)}!`)
  const start = process.cpuUsage()
  const notation = findNotation([cells], writers.german)
  for (const type of ['Number', 'Date', 'Link', 'Checkbox', 'Categories'] as const)
    expect(readForField(cells, { element: aField(type, 'f'), notation }).unread).toHaveLength(cells.length)
  readColumn(cells, notation)
  // In microseconds. Where time grew with the square of the length, one of them took minutes.
  expect(process.cpuUsage(start).user).toBeLessThan(5_000_000)
})
