/** The forms in which things stand in the cells of a table, each with its way back. */
import type { Checklist } from '#contract/entries'
import { createUUID } from '../utils/random'

/** With the apostrophes that it has already, so that the one that is added can be told from them. */
const formulaStart = /^'*(?:[\t\r]|\s*[=+\-@])/

/** "+2,25" and "+49 170 5551122". Of a longer row of digits a spreadsheet would show the first ones only. */
const measureOrPhone = /^(?:[+-]\d{1,9}(?:[.,]\d+)?|\+\d{1,3}(?=[\s(])[\s\d()-]+)$/

/** A spreadsheet would run such a text when the file is opened. Behind an apostrophe it shows it. */
export const disarm = (text: string): string =>
  formulaStart.test(text) && !measureOrPhone.test(text) ? `'${text}` : text
export const undoDisarm = (cell: string): string =>
  cell.startsWith("'") && formulaStart.test(cell) ? cell.slice(1) : cell

export const betweenValues = ', '
/** "T-001、S-001": in Japanese and Chinese these stand between names. */
export const comma = /[,、，]/
const rowOfNumbers = /^\d{1,9}(?:,\d{1,9}){2,20}$/
/** Names that nobody knows yet. "0,5 l" is one, as "1,200 g" is; of a row of numbers each is. */
export const splitNewNames = (text: string): string[] =>
  text.split(rowOfNumbers.test(text) ? ',' : /(?<!\d),|,(?!\d)|[、，]/)

export const splitValues = (cell: string): string[] => cell.split(cell.includes('; ') ? '; ' : /, |[、，]\s*/)
/** Where one of them holds a comma itself, another mark stands between them. */
export const joinValues = (values: readonly string[], between = betweenValues): string =>
  values.join(values.length > 1 && values.some(value => comma.test(value)) ? '; ' : between)
const betweenNames = /([,;\n、，；])/
/** Parts and marks that a name can consist of, the longest first. */
const lengthsOfName = [9, 7, 5, 3, 1]

const nameAt = (parts: readonly string[], place: number, length: number) =>
  parts
    .slice(place, place + length)
    .join('')
    .trim()
/** All names that `findNamed` may ask for: who has to load what they stand for needs them beforehand. */
export function listPossibleNames(cell: string): string[] {
  const parts = cell.split(betweenNames)
  return parts.flatMap((_, place) => (place % 2 ? [] : lengthsOfName.map(length => nameAt(parts, place, length))))
}

/**
 * What the names in a cell stand for, unless it holds anything else. A name may hold a comma itself: the longest that is
 * known counts.
 */
export function findNamed<Found>(cell: string, find: (name: string) => Found | undefined): Found[] | undefined {
  const parts = cell.split(betweenNames)
  const found: Found[] = []
  for (let place = 0; place < parts.length; ) {
    const findFrom = (length: number) => find(nameAt(parts, place, length))
    const length = parts[place]?.trim() ? lengthsOfName.find(each => findFrom(each) !== undefined) : 1
    if (!length) return undefined
    if (parts[place]?.trim()) found.push(findFrom(length) as Found)
    place += length + 1
  }
  return found.length ? found : undefined
}
export const untilEnd = ' - '
export const forDuration = ' for '

export const box = (checked: boolean): string => (checked ? '[x] ' : '[ ] ')
const inOneLine = (text: string) => text.replace(/[\r\n]+/g, ' ')

/** A line for the name of each, then a line an item. */
export const writeChecklists = (checklists: readonly Checklist[]): string =>
  checklists
    .flatMap(({ name, items }) => [
      `${inOneLine(name)}:`,
      ...items.map(({ text, checked }) => box(checked) + inOneLine(text)),
    ])
    .join('\n')

/** Nothing for a text that has any other line. */
export function readChecklists(cell: string): Checklist[] | undefined {
  const checklists: Checklist[] = []
  for (const line of cell.split(/\r?\n/)) {
    const [, mark, text = ''] = /^\[([ x])\] (.*)$/.exec(line) ?? []
    const last = checklists.at(-1)
    if (mark && last) last.items.push({ text, checked: mark === 'x' })
    else if (line.endsWith(':')) checklists.push({ uuid: createUUID(), name: line.slice(0, -1), items: [] })
    else return undefined
  }
  return checklists
}
