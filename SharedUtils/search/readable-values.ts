/** What people can read of an entry's values, field by field. */
import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import {
  elementcategoriesById,
  type FieldTypeId,
  type FieldTypeName,
  noStaticFields,
  type ValueKey,
} from '../elements/element-categories'

/** A field that holds records shows some of their texts, any other field one text of its own. */
interface ReadableValue {
  readonly key: ValueKey
  readonly texts?: readonly string[]
}
/** Null: the search, and whatever else goes by a field's texts, finds none. */
const readableValues: { readonly [Name in FieldTypeName]: ReadableValue | null } = {
  Textfield: { key: 'text' },
  Number: { key: 'number' },
  Formula: { key: 'value' },
  Link: { key: 'link' },
  Categories: { key: 'categories_sort', texts: ['name'] },
  References: { key: 'references_sort', texts: ['displayString'] },
  Persons: { key: 'persons_sort', texts: ['username', 'displayname', 'initials'] },
  Files: { key: 'filesData', texts: ['fileName'] },
  Date: null,
  Checkbox: null,
  Hierarchy: null,
  Subentries: null,
  Dependencies: null,
  ...noStaticFields,
}

/** Of a text with markup its words alone: nobody looks for tags, and an "&" stands there as "&amp;". */
export function makeWordsReader({ uuid }: Pick<ListElement, 'uuid'>): (entry: NewEntry) => string | null | undefined {
  const [textKey, typeKey, wordsKey] = [`${uuid}_text`, `${uuid}_textType`, `${uuid}_searchText`] as const
  return entry => (entry[typeKey] === 'html' ? entry[wordsKey] : undefined) ?? entry[textKey]
}

export type ReadTexts = (entry: NewEntry) => readonly string[]

/** Makes what reads the texts of one field. Undefined for a type that shows none. */
export function makeTextReader(
  { uuid, elementcategory }: ListElement,
  ...without: readonly string[]
): ReadTexts | undefined {
  const readable = readableValues[elementcategoriesById[elementcategory as FieldTypeId].name]
  if (!readable) return undefined
  const key = `${uuid}_${readable.key}` as keyof NewEntry
  const names = readable.texts?.filter(name => !without.includes(name))
  if (readable.key === 'text') {
    const readWords = makeWordsReader({ uuid })
    return entry => [readWords(entry) ?? '']
  }
  if (!names) return entry => [String(entry[key] ?? '')]
  return entry =>
    ((entry[key] ?? []) as readonly Record<string, unknown>[]).flatMap(record =>
      names.map(name => record[name]).filter(text => typeof text === 'string'),
    )
}
