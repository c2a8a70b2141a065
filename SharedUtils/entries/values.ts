/** What follows for an entry from the values that a person gives it: its title, and the records that ids stand for. */
import { uniq } from 'es-toolkit'
import type { EntryValues, ListEntry, NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { toISODateString } from '../dates/days'
import { getZone, readMoment } from '../dates/zones'
import { elementcategoriesById, type FieldTypeName, type ValueKey } from '../elements/element-categories'
import { hasFormula } from '../elements/elements'
import { findCategory } from '../elements/find-category'
import { unescapeHtml } from '../text/escape'
import type { EntryData, EntryPerson } from './data'
import { getMinimalEntryForReferencesSort, getReferenceInList, referenceKeysOf } from './references'
import { findEntry, type ListRules, typeNameOf } from './rules'

export const getPerson = (data: EntryData, id: number): EntryPerson =>
  data.person(id) ?? { id, displayname: 'User not cached', initials: '' }

/** Nobody decides on these, although they are stored. */
const workedOut: readonly string[] = ['searchText', 'parents', 'path'] satisfies ValueKey[]

/** A field for one person keeps whoever was named last. */
function holdOnePerson(elements: readonly ListElement[], values: EntryValues): EntryValues {
  const names = elements
    .filter(element => typeNameOf(element) === 'Persons' && element.elementData?.multiple === false)
    .map(({ uuid }) => `${uuid}_persons` as const)
    .filter(name => (values[name]?.length ?? 0) > 1)
  return { ...values, ...Object.fromEntries(names.map(name => [name, values[name]?.slice(-1)])) }
}

/** Nobody is named twice: an entry that is its parent's child two times would stand in a circle. */
const onceEach = (value: unknown) => (Array.isArray(value) && new Set(value).size < value.length ? uniq(value) : value)

/** Those of the given values that people decide on. */
export function pickFieldValues(elements: readonly ListElement[], given: NewEntry): EntryValues {
  const givenNames = Object.keys(given)
  const named = elements.filter(
    element => !hasFormula(element) && givenNames.some(name => name.startsWith(element.uuid)),
  )
  const names = named.flatMap(({ uuid, elementcategory }) =>
    Object.entries(elementcategoriesById[elementcategory].businessDataDefinition)
      .filter(([key, { createColumnInDatabase }]) => createColumnInDatabase && !workedOut.includes(key))
      .map(([key]) => `${uuid}_${key}` as keyof EntryValues),
  )
  const values = names.filter(name => given[name] !== undefined).map(name => [name, onceEach(given[name])])
  return holdOnePerson(named, Object.fromEntries(values))
}

interface Input {
  data: EntryData
  rules: ListRules
  element: ListElement
  /** The entry with its new values. */
  entry: NewEntry
  /** As it was; absent for a new one. */
  before: ListEntry | undefined
}

/** Behind the last tag nothing is looked for: searching from each of thousands of "<" to the end would take minutes. */
function withoutTags(html: string): string {
  const end = html.lastIndexOf('>') + 1
  // Bounded: each search ends at the next tag's end.
  return html.slice(0, end).replace(/<[^>]*>/g, ' ') + html.slice(end)
}

/** The words of a text without its markup. */
const asSearchText = (text: string, textType: unknown) =>
  textType === 'html' ? unescapeHtml(withoutTags(text).replaceAll('&nbsp;', ' ')).replace(/\s+/g, ' ').trim() : text

const findAll = <T>(ids: readonly (number | string)[] | null | undefined, find: (id: never) => T | undefined): T[] =>
  (ids ?? []).flatMap(id => find(id as never) ?? [])

function copyReferences({ data, rules, element, entry }: Input, listId: number | undefined): object {
  const keys = referenceKeysOf(element)
  const copies = findAll(entry[keys.references], (uuid: string) => {
    if (listId === undefined) return undefined
    const other = findEntry(data, listId, uuid)
    if (!other) return data.findReference?.(element, uuid) ?? { uuid, listId, ACCESS_DENIED: true as const }
    return typeNameOf(element) === 'References'
      ? getMinimalEntryForReferencesSort(other)
      : getReferenceInList(other, rules.taskData)
  })
  return { [keys.references_sort]: copies }
}

/** For each type what follows from its main values, for whoever shows, sorts or searches entries. */
const deriveByType: { readonly [Name in FieldTypeName]?: (given: Input) => object } = {
  Textfield({ element: { uuid, isPrimary }, entry }) {
    const text = entry[`${uuid}_text`] ?? null
    const words = text && asSearchText(text, entry[`${uuid}_textType`])
    return {
      [`${uuid}_searchText`]: words,
      // Titles stand where no markup is rendered.
      ...(isPrimary && { displayString: words }),
    }
  },
  Persons: ({ data, element: { uuid }, entry }) => ({
    [`${uuid}_persons_sort`]: findAll(entry[`${uuid}_persons`], (id: number) => getPerson(data, id)),
  }),
  Categories: ({ element, entry }) => ({
    [`${element.uuid}_categories_sort`]: findAll(entry[`${element.uuid}_categories`], (id: number) =>
      findCategory(element, id),
    ),
  }),
  Files({ data, rules: { listId }, element: { uuid }, entry, before }) {
    const held = new Map(((before?.[`${uuid}_filesData`] ?? []) as { id: number }[]).map(file => [file.id, file]))
    /** From now on it lies here, too. */
    const findNew = (id: number) => {
      const file = data.file(id)
      return file && file.listId !== listId ? { ...file, listId, workspaceId: null } : file
    }
    return { [`${uuid}_filesData`]: findAll(entry[`${uuid}_files`], (id: number) => held.get(id) ?? findNew(id)) }
  },
  References: given => copyReferences(given, given.element.elementData?.childList?.id),
  Subentries: given => copyReferences(given, given.rules.listId),
  Dependencies(given) {
    const { uuid } = given.element
    const references = new Set(given.entry[`${uuid}_references`])
    const tags = Object.entries(given.entry[`${uuid}_tags`] ?? {}).filter(([other]) => references.has(other))
    return { ...copyReferences(given, given.rules.listId), [`${uuid}_tags`]: Object.fromEntries(tags) }
  },
  Date({ data, element: { uuid }, entry }) {
    const hasTime = entry[`${uuid}_hasTime`]
    if (typeof hasTime !== 'boolean') return {}
    const dates = ([`${uuid}_date`, `${uuid}_endDate`] as const).filter(key => entry[key])
    return Object.fromEntries(dates.map(key => [key, writeDate(entry[key] as string, hasTime, data.user?.timezone)]))
  },
}

/** A day for a date without time, else a moment. What is no date stays as it is. */
function writeDate(date: string, hasTime: boolean, timezone: string | null | undefined): string {
  const moment = readMoment(date, getZone(timezone), hasTime)
  return moment === null ? date : toISODateString({ date: moment, hasTime, timezone })
}

/** The changed values of an entry, with all that follows from them. */
export function computeListEntryProperties(
  data: EntryData,
  rules: ListRules,
  before: ListEntry | undefined,
  values: EntryValues,
): Partial<ListEntry> {
  const changed = new Set(Object.keys(values).map(key => key.slice(0, key.indexOf('_'))))
  // A new one has nothing else, and thousands may come at once.
  const entry = before ? { ...before, ...values } : values
  const derived = rules.elements
    .filter(({ uuid }) => changed.has(uuid))
    .map(element => deriveByType[typeNameOf(element)]?.({ data, rules, element, entry, before }))
  return Object.assign({}, values, ...derived)
}
