/** One value as text on the clipboard: as people write it, or as an object that only the same field takes. */
import { type CellContext, type CellProps, fieldViewOf } from '#client/controls'
import type { EntryValueTypes, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeName } from '#shared/elements/element-categories'
import { isEntryValueReadOnlyForElement } from '#shared/elements/elements'
import { pickValues } from './picked-values'

type Keys = readonly (keyof EntryValueTypes)[]
/**
 * The names are the part of a key behind the field's uuid: a date field f is copied as f_date,
 * f_endDate, f_duration and f_hasTime. A type that is neither here nor in copiedAsText is copied
 * as an empty text.
 */
const copiedAsObject: { readonly [Name in FieldTypeName]?: Keys } = {
  References: ['references'],
  Dependencies: ['references'],
  Categories: ['categories'],
  Persons: ['persons'],
  Checkbox: ['checked'],
  Date: ['date', 'endDate', 'duration', 'hasTime'],
}
const copiedAsText: ReadonlySet<FieldTypeName> = new Set<FieldTypeName>(['Textfield', 'Number', 'Link', 'Formula'])
const nameOf = ({ elementcategory }: ListElement) => elementcategoriesById[elementcategory].name as FieldTypeName

/** Empty where there is nothing to copy. */
export function writeValue(cell: CellProps): string {
  const { entry, element } = cell
  const keys = copiedAsObject[nameOf(element)]
  if (keys) {
    // A key that holds null is copied too, so pasting can empty a field. Only when the entry has
    // none of the keys is there nothing to copy.
    const held = keys.map(key => `${element.uuid}_${key}`).filter(key => key in entry)
    const values = Object.fromEntries(held.map(key => [key, (entry as unknown as Record<string, unknown>)[key]]))
    return held.length ? JSON.stringify(values) : ''
  }
  if (!copiedAsText.has(nameOf(element))) return ''
  const { line, text } = fieldViewOf(element)
  // A line without canEdit counts as editable. readValueFrom asks the same before it calls
  // line.read.
  return line && line.canEdit?.(cell) !== false ? line.write(cell) : text(cell)
}

function readObject(pasted: string): object | undefined {
  try {
    // A pasted 5 is valid JSON as well, but no object, so it goes on as text.
    const value: unknown = JSON.parse(pasted)
    return value !== null && typeof value === 'object' && !Array.isArray(value) ? value : undefined
  } catch {
    return undefined
  }
}

/** Nothing where the field can't take the text, or holds it already. */
export function readValueFrom(pasted: string, cell: CellProps): NewEntry | undefined {
  const { entry, element } = cell
  if (isEntryValueReadOnlyForElement(element)) return undefined
  const values = readObject(pasted)
  // Once the text is an object, this decides: without a fitting key nothing is pasted, and the
  // JSON never ends up as text in the field.
  if (values) return notEmpty(pickValues(values, element))
  if (nameOf(element) === 'Date') return readDate(pasted, element, cell.context, entry)
  const { line } = fieldViewOf(element)
  // A unit may follow the number.
  const typed = nameOf(element) === 'Number' ? (/^\s*[-+]?[\d.,'’\s]*\d/.exec(pasted)?.[0] ?? '') : pasted
  const read = typed && line && line.canEdit?.(cell) !== false ? line.read(typed, cell) : null
  return read && !('error' in read) ? notEmpty(read) : undefined
}
const notEmpty = (values: NewEntry) => (Object.keys(values).length ? values : undefined)

/** The form of a date follows the time flag, which stays as it is. */
function readDate(
  pasted: string,
  { uuid }: ListElement,
  { timezone }: CellContext,
  entry: CellProps['entry'],
): NewEntry | undefined {
  // Trimmed, since the pattern for an exact moment looks at the very end of the text.
  const moment = readMoment(pasted.trim(), timezone ?? Temporal.Now.timeZoneId())
  if (!moment) return undefined
  const hasTime = (entry as unknown as Record<string, unknown>)[`${uuid}_hasTime`] === true
  // With a time, 2031-03-02 in Europe/Berlin becomes 2031-03-01T23:00:00Z, the start of that day
  // there. Without one it stays 2031-03-02.
  const date = hasTime ? moment.toInstant().toString() : moment.toPlainDate().toString()
  return { [`${uuid}_date`]: date, [`${uuid}_endDate`]: null } as NewEntry
}
function readMoment(pasted: string, timezone: string): Temporal.ZonedDateTime | undefined {
  // Exact means a time with Z or an offset such as +01:00. Other texts are read as local time in
  // the given zone, and a day alone as its midnight.
  const isExact = /T.*(Z|[+-]\d\d:?\d\d)$/.test(pasted)
  try {
    return isExact
      ? Temporal.Instant.from(pasted).toZonedDateTimeISO(timezone)
      : Temporal.PlainDateTime.from(pasted).toZonedDateTime(timezone)
  } catch (error) {
    // Temporal throws a RangeError for a text it can't parse, such as "soon". Other errors are
    // passed on.
    if (!(error instanceof RangeError)) throw error
    return undefined
  }
}
