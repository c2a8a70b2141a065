/**
 * Writes the value of any field as text. What a value consists of stands here, one row for each type of field. How its
 * parts are written is a manner, of which there are few: the screen's, that of summaries, of exports and of conversions.
 */
import type { PublicUser } from '#contract/accounts'
import type { EntryReference, EntryValueTypes, ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { Category, ListElement } from '#contract/lists'
import { elementcategoriesById, type FieldTypeName } from '../elements/element-categories'
import { formatSubentryPath } from '../entries/subentry-paths'

type ValueParts<Key extends keyof EntryValueTypes> = { readonly [Part in Key]?: EntryValueTypes[Part] | undefined }
type TextOrNothing = string | null | undefined

export interface WritingManner {
  text(text: ValueParts<'text' | 'textType' | 'searchText'>): TextOrNothing
  number(number: unknown, element: ListElement): TextOrNothing
  /** What a formula gives, where that is written otherwise than a typed number. */
  result?(result: unknown, element: ListElement): TextOrNothing
  date(date: ValueParts<'date' | 'endDate' | 'duration' | 'hasTime'>): TextOrNothing
  checked: string
  unchecked: string
  /** Where their names are not read from the entry. */
  categories?(entry: ListEntry, element: ListElement): readonly Pick<Category, 'name'>[]
  person?(person: PublicUser): string
  /** Null leaves the reference out. Without this function, those that have a title are named. */
  reference?(reference: EntryReference, type: FieldTypeName): TextOrNothing
}

interface FieldOfEntry {
  entry: ListEntry
  element: ListElement
  read<Key extends keyof EntryValueTypes>(key: Key): EntryValueTypes[Key] | undefined
}
type Write = (field: FieldOfEntry, manner: WritingManner) => TextOrNothing | readonly string[]

const writeReferences =
  (type: FieldTypeName): Write =>
  ({ read }, { reference: write = ({ displayString }) => displayString || undefined }) =>
    read('references_sort')?.flatMap(reference => write(reference, type) ?? [])
const writeMoment =
  (key: 'created_at' | 'updated_at' | 'deprecated_at'): Write =>
  ({ entry }, manner) =>
    manner.date({ date: entry[key] ?? null, hasTime: true })

const writeByType: { readonly [Name in FieldTypeName]: Write } = {
  Textfield: ({ read }, manner) =>
    manner.text({ text: read('text'), textType: read('textType'), searchText: read('searchText') }),
  Number: ({ read, element }, manner) => manner.number(read('number'), element),
  Formula: ({ read, element }, manner) => (manner.result ?? manner.number)(read('value'), element),
  Date: ({ read }, manner) =>
    manner.date({
      date: read('date'),
      endDate: read('endDate'),
      duration: read('duration'),
      hasTime: read('hasTime'),
    }),
  Checkbox: ({ read }, { checked, unchecked }) => (read('checked') ? checked : unchecked),
  Link: ({ read }) => read('link'),
  Categories: ({ read, entry, element }, manner) =>
    (manner.categories?.(entry, element) ?? (read('categories_sort') as Category[] | null))?.map(({ name }) => name),
  Persons: ({ read }, { person: write = ({ displayname }) => displayname }) =>
    (read('persons_sort') as PublicUser[] | null)?.map(write),
  Files: ({ read }) => (read('filesData') as StoredFile[] | null)?.map(({ fileName }) => fileName),
  References: writeReferences('References'),
  Subentries: writeReferences('Subentries'),
  Dependencies: writeReferences('Dependencies'),
  Hierarchy({ read }) {
    const path = read('value')
    return typeof path === 'string' ? formatSubentryPath(path) : ''
  },
  Created_at: writeMoment('created_at'),
  Updated_at: writeMoment('updated_at'),
  Deprecated_at: writeMoment('deprecated_at'),
  Created_by: ({ entry }) => entry.created_by_displayname,
  Updated_by: ({ entry }) => entry.updated_by_displayname,
  Deprecated_by: ({ entry }) => entry.deprecated_by_displayname,
}

/** One text for each category, person, file or reference. None for a type that this version doesn't know. */
export function writeValueTexts(entry: ListEntry, element: ListElement, manner: WritingManner): readonly string[] {
  const read: FieldOfEntry['read'] = key => entry[`${element.uuid}_${key}`] as EntryValueTypes[typeof key] | undefined
  const write: Write | undefined = writeByType[elementcategoriesById[element.elementcategory]?.name]
  const written = write?.({ entry, element, read }, manner)
  return [written].flat().filter(text => typeof text === 'string')
}

export const writeValue = (entry: ListEntry, element: ListElement, manner: WritingManner): string =>
  writeValueTexts(entry, element, manner).join(', ')
