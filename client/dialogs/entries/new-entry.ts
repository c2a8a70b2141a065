/** Builds the entry that somebody adds from anywhere, out of the few things that they typed. */

import {
  type DateEditResult,
  dateValueOf,
  type FieldValue,
  toFieldValue,
  valuesFor,
  valuesOfPlainText,
} from '#client/controls'
import type { Scope } from '#client/core'
import { withoutSearch } from '#client/filters'
import type { FilterTree, ListEntry, NewEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { elementcategoriesByName, TavrikElementcategories } from '#shared/elements/element-categories'
import { isElementNotes } from '#shared/elements/elements'
import { createUUID } from '#shared/utils/random'

export type EntryDate = Pick<DateEditResult, 'date' | 'endDate' | 'duration' | 'hasTime'>
type Filter = FilterTree | { buildFilterCriteria(): FilterTree } | null | undefined

export interface TypedEntry {
  title: string
  description: string
  date: EntryDate
}
export interface EntryRules {
  getListEntryDefaults?: (given: { list: List }) => NewEntry | null | undefined | Promise<NewEntry | null | undefined>
  getDateElementForList?: (list: List) => ListElement | null | undefined | Promise<ListElement | null | undefined>
  getFilterForList?: (given: { listId: number }) => Filter | Promise<Filter>
}

const isDescription = ({ elementcategory, isPrimary }: ListElement) =>
  elementcategory === elementcategoriesByName.Textfield.id && !isPrimary
function findDescriptionField(elements: readonly ListElement[]): ListElement | undefined {
  const fields = elements.filter(isDescription)
  return fields.find(isElementNotes) ?? fields[0]
}

/** Of the fields that the description and the date will stand in. What the list lacks has no name yet. */
export interface FieldNames {
  /** Null: there is no field for it. */
  description?: string | null
  date?: string | undefined
  /** The one that the filter names, as that of one day does. */
  filteredDate?: FieldValue | undefined
}
export async function findFieldNames(scope: Scope, list: List, rules: EntryRules): Promise<FieldNames> {
  const elements = await scope.service('TavrikStore').elements({ listId: list.id }).load()
  const isDate = ({ elementcategory }: ListElement) => elementcategory === elementcategoriesByName.Date.id
  const date = (await rules.getDateElementForList?.(list)) ?? elements.find(isDate)
  const filteredDate = date && dateValueOf(await matchFilter(scope, list, {}, rules), date)
  return { description: findDescriptionField(elements)?.name ?? null, date: date?.name, filteredDate }
}

async function matchFilter(
  scope: Scope,
  { id: listId }: List,
  listEntry: NewEntry,
  { getFilterForList }: EntryRules,
): Promise<NewEntry> {
  const given = await getFilterForList?.({ listId })
  const filter = withoutSearch((given && 'buildFilterCriteria' in given ? given.buildFilterCriteria() : given) ?? {})
  if (!filter) return listEntry
  const userId = scope.service('AuthenticationService').getCurrentUserId()
  return scope.service('TavrikStore').entries({ listId }).tryToMatchFilter({ listEntry, filter, userId })
}

/** A list without a field for it keeps the description below the title. */
function addDescription(entry: NewEntry, elements: readonly ListElement[], description: string): NewEntry {
  if (!description) return entry
  const field = findDescriptionField(elements)
  if (field) return { ...entry, ...valuesOfPlainText(field, description) }
  const primary = elements.find(({ isPrimary }) => isPrimary)
  const title = primary && entry[`${primary.uuid}_text`]
  return primary ? { ...entry, ...valuesOfPlainText(primary, `${title ?? ''}\n\n${description}`) } : entry
}

export async function createEntryPrototype(
  scope: Scope,
  list: List,
  typed: TypedEntry,
  rules: EntryRules,
): Promise<NewEntry & Pick<ListEntry, 'uuid'>> {
  const listId = list.id
  const store = scope.service('TavrikStore')
  const listElements = await store.elements({ listId }).load()
  const { getListEntryUpdateOrCreateParams } = scope.service('CollectionService')
  const named = { uuid: createUUID(), ...getListEntryUpdateOrCreateParams({ text: typed.title, listElements }) }
  const described = addDescription(named, listElements, typed.description)
  const defaulted: NewEntry = { ...(await rules.getListEntryDefaults?.({ list })), ...described }

  if (typed.date.date) {
    const element =
      (await rules.getDateElementForList?.(list)) ??
      (await scope
        .service('ListElementGenerator')
        .getOrCreateDateElementForList({ list, elementcategories: TavrikElementcategories }))
    Object.assign(defaulted, valuesFor(element, toFieldValue(typed.date)))
  }
  scope.service('ApplicationEventBus').emit('tavrik-new-entry', named.uuid)
  return { ...(await matchFilter(scope, list, defaulted, rules)), uuid: named.uuid }
}
