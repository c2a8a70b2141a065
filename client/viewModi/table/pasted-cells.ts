/** Cells that come from a spreadsheet, or from any text with lines and tabs. Reads no clipboard and saves nothing. */
import { type CellProps, fieldViewOf, readValue, valuesFor } from '#client/controls'
import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { comma } from '#shared/exchange/cells'
import type { FindPeople } from '#shared/exchange/people'
import { readCheckbox } from '#shared/exchange/read-column'
import type { FindEntries } from '#shared/exchange/read-for-field'
import { foldName } from '#shared/text/fold-name'
import { normalizeLineEnds } from '#shared/text/pasted-lines'
import { readPastedDate } from './pasted-dates'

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

export const writeCopiedCell = (shown: string): string =>
  /[\t\n]|^"/.test(shown) ? `"${shown.replaceAll('"', '""')}"` : shown

/** A ticked cell that was copied here, or from a sheet without ticks. */
const tick = /^[✓✔x]$/i

/** What was loaded of those whom pasted cells name. */
export interface PastedNames {
  findPeople: FindPeople
  /** By the uuids of the fields that refer to them. */
  entryFinders: ReadonlyMap<string, FindEntries>
}

/** As if it was typed or chosen there: nothing new is an empty answer, and undefined what this field can't take. */
export function readPastedCell(
  pasted: string,
  cell: CellProps,
  { findPeople, entryFinders }: PastedNames,
): NewEntry | undefined {
  const { element, context } = cell
  const { line, dialog, toggle } = fieldViewOf(element)
  const typed = pasted.trim()
  if (line) {
    // A formatted text keeps its form. Where there is none yet, nothing can be lost.
    if (line.canEdit?.(cell) === false && readValue(cell.entry, element, 'text')) return undefined
    const read = line.read(typed, cell)
    return read && 'error' in read ? undefined : (read ?? {})
  }
  if (toggle) {
    const checked = tick.test(typed) || readCheckbox(typed)?.checked
    return checked === undefined ? undefined : valuesFor(element, { checked })
  }
  if (dialog === 'persons') {
    const persons = findPeople(typed)
    const hasRoom = persons?.length === 1 || element.elementData?.multiple !== false
    return persons && hasRoom ? valuesFor(element, { persons }) : undefined
  }
  const findEntries = entryFinders.get(element.uuid)
  if (findEntries) {
    const references = findEntries(typed)
    return references && valuesFor(element, { references })
  }
  if (dialog === 'categories') {
    const categories = findByName(typed, element)
    return categories && valuesFor(element, { categories })
  }
  if (dialog === 'date') {
    const date = readPastedDate(typed, context)
    return date && valuesFor(element, date)
  }
  return undefined
}

/** The ids of the labels with these names. A name may hold a comma itself. */
function findByName(typed: string, { elementData }: ListElement): number[] | undefined {
  const find = (name: string) =>
    elementData?.predefinedCategories?.find(
      category => !category.deprecated_at && foldName(category.name) === foldName(name),
    )?.id
  const only = find(typed)
  if (only !== undefined) return [only]
  const ids = elementData?.multiple !== false ? typed.split(comma).map(find) : []
  return ids.length && ids.every(id => id !== undefined) ? ids : undefined
}
