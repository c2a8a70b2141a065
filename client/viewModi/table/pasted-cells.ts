/** Cells that come from a spreadsheet, or from any text with lines and tabs. Reads no clipboard and saves nothing. */
import { type FieldValue, readValue, valuesFor, valuesOfPlainText } from '#client/controls'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { FindPeople } from '#shared/exchange/people'
import { canFillFromFile, type FindEntries, readForField } from '#shared/exchange/read-for-field'
import { hasFormats, type ReadingNotation } from '#shared/exchange/write-values'
import { normalizeLineEnds } from '#shared/text/pasted-lines'

/** Spreadsheets put quotes around a cell that holds a line end or a tab, and double the quotes in there. */
export function splitPastedCells(pasted: string): string[][] {
  const rows: string[][] = [[]]
  const cells = normalizeLineEnds(pasted)
    .replace(/\n$/, '')
    .matchAll(/(?:"((?:[^"]|"")*)"|([^\t\n]*))(\t|\n|$)/g)
  for (const [, quoted, plain = '', end] of cells) {
    rows.at(-1)?.push(quoted?.replaceAll('""', '"') ?? plain)
    if (end === '\n') rows.push([])
    if (end === '') break
  }
  return rows
}

const writeCopiedCell = (shown: string): string =>
  /[\t\n]|^"/.test(shown) ? `"${shown.replaceAll('"', '""')}"` : shown
/** Cells of one column. An empty last one needs a line of its own. */
export const writeCopiedCells = (texts: readonly string[]): string =>
  texts.map(writeCopiedCell).join('\n') + (texts.at(-1) === '' ? '\n' : '')

/**
 * Whether several lines are cells. Where none were copied, as from a mail, they belong to one text, and would overwrite what
 * stands below it.
 */
export const holdsCells = (text: string, html: string): boolean => text.includes('\t') || /<t(?:able|d)\b/i.test(html)

/** What was loaded of those whom pasted cells name. */
export interface PastedNames {
  findPeople: FindPeople
  /** By the uuids of the fields that refer to them. */
  entryFinders: ReadonlyMap<string, FindEntries>
}

/** The texts of a column as values for an entry. `notation`: that of all pasted cells. */
export function readPasted(
  texts: readonly string[],
  element: ListElement,
  notation: ReadingNotation,
  { findPeople, entryFinders }: PastedNames,
): (NewEntry | undefined)[] {
  if (!canFillFromFile(element)) return []
  const findEntries = entryFinders.get(element.uuid)
  const name = ({ text, textType, ...others }: FieldValue): NewEntry =>
    text === undefined ? valuesFor(element, others) : valuesOfPlainText(element, text ?? '')
  return readForField(texts, { element, notation, findPeople, findEntries }).values.map(value => value && name(value))
}

/** A text with headings would lose them. */
export function hasForm(entry: ListEntry, element: ListElement): boolean {
  const text = readValue(entry, element, 'text')
  const type = readValue(entry, element, 'textType') ?? 'plain'
  return type === 'html' ? hasFormats(text ?? '') : type !== 'plain' && Boolean(text)
}
