/**
 * What the fields of an entry are sorted by, for each type: a number or a text. Without a value that is NaN or the
 * empty text.
 */
import type { EntryReference, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { getZone, readMoment } from '../dates/zones'
import { elementcategoriesById, type FieldTypeId, type FieldTypeName } from '../elements/element-categories'
import { makeWordsReader } from '../search/readable-values'

/** `held` is the entry's value, or the field's default where the entry has none. `timezone`: of whoever looks. */
type Compile = (
  element: ListElement,
  timezone: string | null | undefined,
) => (held: unknown, entry: ListEntry) => number | string

const asText: Compile = () => held => String(held ?? '').toLowerCase()
const asNumber: Compile = () => held => (typeof held === 'number' ? held : Number.parseFloat(held as string))
export const asMoment = (held: unknown): number => (held ? Date.parse(held as string) : Number.NaN)

/** The greatest decides, then the next: each counts a hundredth of the one before. */
export const combineNumbers = (numbers: readonly number[]): number =>
  numbers.length
    ? numbers.toSorted((a, b) => b - a).reduce((sum, number, place) => sum + number / 100 ** place, 0)
    : Number.NaN
const asIds: Compile = () => held => combineNumbers((held ?? []) as readonly number[])

const asTitles: Compile = ({ uuid }) => {
  const key = `${uuid}_references_sort` as keyof ListEntry
  return (_held, entry) =>
    ((entry[key] ?? []) as readonly EntryReference[])
      .map(({ displayString }) => displayString)
      .join(' ')
      .toLowerCase()
}

const fieldValues: { readonly [Name in FieldTypeName]: Compile } = {
  Textfield(element) {
    const readWords = makeWordsReader(element)
    return (held, entry) => String(readWords(entry) ?? held ?? '').toLowerCase()
  },
  Link: asText,
  Hierarchy: asText,
  Subentries: asText,
  Number: asNumber,
  Formula: asNumber,
  Persons: asIds,
  Files: asIds,
  References: asTitles,
  Dependencies: asTitles,
  // A whole day begins at midnight there: else an evening would stand behind the next day.
  Date(_, timezone) {
    const zone = getZone(timezone)
    return held => (held ? (readMoment(held as string, zone) ?? Number.NaN) : Number.NaN)
  },
  Checkbox: () => held => Number(held === true),
  Categories({ elementData }) {
    const places = new Map(elementData?.predefinedCategories?.map(({ id }, place) => [id, place]))
    return held => combineNumbers(((held ?? []) as readonly number[]).map(id => places.get(id) ?? -1))
  },
  // An entry that came from another list keeps its age.
  Created_at: () => (held, entry) => asMoment(entry.origin_created_at ?? held),
  Updated_at: () => asMoment,
  Deprecated_at: () => asMoment,
  Created_by: () => (_held, entry) => (entry.created_by_displayname ?? '').toLowerCase(),
  Updated_by: () => (_held, entry) => (entry.updated_by_displayname ?? '').toLowerCase(),
  Deprecated_by: () => (_held, entry) => (entry.deprecated_by_displayname ?? '').toLowerCase(),
}

export function compileFieldValue(
  element: ListElement,
  timezone: string | null | undefined,
): (entry: ListEntry) => number | string {
  const { name, isStatic, sortKey } = elementcategoriesById[element.elementcategory as FieldTypeId]
  const key = (isStatic ? sortKey : `${element.uuid}_${sortKey}`) as keyof ListEntry
  const byDefault = element.businessData?.[sortKey]
  const sortValueOf = fieldValues[name](element, timezone)
  return entry => sortValueOf(entry[key] === undefined ? byDefault : entry[key], entry)
}
