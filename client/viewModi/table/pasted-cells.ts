/** What pasted cells mean in the fields that they meet. Reads no clipboard and saves nothing. */
import { type FieldValue, readValue, valuesFor, valuesOfPlainText } from '#client/controls'
import type { ListEntry, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import type { FindPeople } from '#shared/exchange/people'
import { canFillFromFile, type FindEntries, readForField } from '#shared/exchange/read-for-field'
import { hasFormats, type ReadingNotation } from '#shared/exchange/write-values'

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
