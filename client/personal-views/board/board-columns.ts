/** The columns and sections of a board over many lists, and what a card gets that is dropped there. */
import { sortBy } from 'es-toolkit'
import { text } from '#client/core'
import type { PublicUser } from '#contract/accounts'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName } from '#shared/elements/element-categories'
import { listEntryReorderConfig } from '#shared/formats/entries'
import {
  concretizeCategoryKeys,
  concretizeVirtualElement,
  type VirtualElement,
  virtualizeCategoryIds,
} from '../virtual/virtual-elements'

export const noValueKey = '_NO_VALUE_KEY_'
const { Persons } = elementcategoriesByName

export interface BoardColumn {
  key: string
  /** As views store it: the id of a person, the key of everything else. */
  storedKey: string | number
  name: string
  color?: string
  person?: PublicUser
}

const isOfPersons = ({ elementcategory }: VirtualElement) => elementcategory === Persons.id

/** Of categories only those that one of the lists has. */
export function makeColumns(
  element: VirtualElement,
  { users, listIds }: { users: readonly PublicUser[]; listIds: ReadonlySet<number> },
): BoardColumn[] {
  const none: BoardColumn = {
    key: noValueKey,
    storedKey: noValueKey,
    name: isOfPersons(element)
      ? text('USER_KANBAN_VIEW.UNASSIGNED')
      : text('NO_VALUE_FOR_ELEMENT', { element: element.name }),
  }
  if (isOfPersons(element))
    return [
      none,
      ...users.map(person => ({
        key: String(person.id),
        storedKey: person.id,
        name: person.fullname ?? '',
        person,
      })),
    ]
  const categories = element.elementData?.predefinedCategories ?? []
  return [
    none,
    ...categories
      .filter(category => category.listIds.some(id => listIds.has(id)))
      .map(({ key, name, colorHex }) => ({ key, storedKey: key, name, color: colorHex })),
  ]
}

/** In the order that the user gave them; the others behind those. */
export function arrangeColumns(
  columns: readonly BoardColumn[],
  { hidden, sorted }: { hidden: readonly (string | number)[]; sorted: readonly (string | number)[] },
): BoardColumn[] {
  const isHidden = new Set(hidden.map(String))
  const places = new Map(sorted.map((key, place) => [String(key), place]))
  return sortBy(
    columns.filter(({ key }) => !isHidden.has(key)),
    [({ key }) => places.get(key) ?? Number.POSITIVE_INFINITY],
  )
}

/** Where the entry belongs: under each of its values, or under none. Undefined for a list without the field. */
export function keysOfEntry(
  entry: ListEntry,
  element: VirtualElement,
  listElements: readonly ListElement[],
): readonly string[] | undefined {
  const listElement = concretizeVirtualElement(element, listElements)
  if (!listElement) return undefined
  const values = entry as object as Readonly<Record<string, readonly number[] | undefined>>
  if (isOfPersons(element)) {
    const ids = values[`${listElement.uuid}_persons`] ?? []
    return ids.length ? ids.map(String) : [noValueKey]
  }
  const ids = values[`${listElement.uuid}_categories`] ?? []
  const keys = virtualizeCategoryIds(ids, element, listElement).filter(key => key !== undefined)
  return keys.length ? keys : [noValueKey]
}

export interface BoardSection {
  id: string
  /** Null: the column is not divided. */
  title: string | null
  entries: readonly ListEntry[]
}

/** The name that the entry itself has of somebody who has no column here, such as a former colleague. */
function namePerson(id: string, entry: ListEntry | undefined, element: ListElement | undefined): string {
  const values = entry as object as Readonly<Record<string, readonly PublicUser[] | undefined>>
  const people = values?.[`${element?.uuid}_persons_sort`]
  return people?.find(person => String(person.id) === id)?.displayname ?? text('UNKNOWN_USER')
}

/** A column divided by the first value of each entry, in the order of the columns that the same field would make. */
export function makeSections(
  entries: readonly ListEntry[],
  element: VirtualElement,
  given: { columns: readonly BoardColumn[]; fieldsOf(entry: ListEntry): readonly ListElement[] },
): BoardSection[] {
  const { columns, fieldsOf } = given
  const sections = new Map<string, ListEntry[]>()
  for (const entry of entries) {
    const id = keysOfEntry(entry, element, fieldsOf(entry))?.[0] ?? noValueKey
    const section = sections.get(id)
    if (section) section.push(entry)
    else sections.set(id, [entry])
  }
  const titles = new Map(columns.map(({ key, name }) => [key, name]))
  const places = new Map(columns.map(({ key }, place) => [key, place]))
  const titleOf = (id: string, [entry]: readonly ListEntry[]) =>
    titles.get(id) ?? namePerson(id, entry, entry && concretizeVirtualElement(element, fieldsOf(entry)))
  return sortBy(
    [...sections].map(([id, entries]) => ({ id, title: titleOf(id, entries), entries })),
    // Behind those without a value.
    [({ id }) => places.get(id) ?? 0.5],
  )
}

/** The field, and the one value that the entry has afterwards. Null: its list has no such value. */
export function valueForKey(
  key: string,
  element: VirtualElement,
  listElements: readonly ListElement[],
): { elementId: number; values: number[] } | null {
  const listElement = concretizeVirtualElement(element, listElements)
  if (!listElement) return null
  const elementId = listElement.id
  if (key === noValueKey) return { elementId, values: [] }
  if (isOfPersons(element)) return { elementId, values: [Number(key)] }
  const [id] = concretizeCategoryKeys([key], element, listElement)
  return id === undefined ? null : { elementId, values: [id] }
}

const { step, defaultStart } = listEntryReorderConfig
const orderOf = (entry: ListEntry) => Number(entry.sortOrder)
/** Between its new neighbours, which may be of other lists. */
export function orderBetween(above: ListEntry | undefined, below: ListEntry | undefined): number {
  if (above && below) return (orderOf(above) + orderOf(below)) / 2
  if (above) return orderOf(above) + step
  return below ? orderOf(below) - step : defaultStart
}
