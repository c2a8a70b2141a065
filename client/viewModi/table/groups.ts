/**
 * Divides a table's entries into groups, one level for every grouping field, and says by which filter an entry belongs
 * to one.
 * Pure: the same entries always give the same groups under the same keys.
 */

import { groupBy } from 'es-toolkit'
import { ControlService, toPlainText } from '#client/controls'
import { getLanguage, joinNames } from '#client/core'
import type { EntryReference, ListEntry } from '#contract/entries'
import type { Category, ListElement } from '#contract/lists'
import { filterTermModi } from '#shared/constants/data-model/filters'
import {
  elementcategoriesById,
  type FieldTypeId,
  type FieldTypeName,
  noStaticFields,
} from '#shared/elements/element-categories'
import type { FilterTree } from '#shared/filters/filter-tree'
import { makeFilterTreeBuilder } from '#shared/filters/filter-tree-builder'
import type { DecimalFormat } from '#shared/formats/numbers'
import { getFormattedNumberText } from '#shared/text/numbers'
import { compareAscending } from '#shared/utils/collections'

export const rootGroupKey = 'root-group'

/** Holds either entries or further groups. */
export interface TableViewGroup {
  key: string
  /** None for the root group. */
  title?: string
  isRoot: boolean
  topLevelEntries?: readonly ListEntry[]
  subGroups?: readonly TableViewGroup[]
  sortOrder?: number | string
  groupElementId?: number
  groupElementValue?: string | number | null | readonly (string | number)[]
  /** What the ids in the value stand for, in the same order. */
  groupElementValueResources?: readonly Resource[]
}
type Resource = Category | Person | EntryReference
interface Person {
  id: number
  displayname: string
}

export interface GroupingContext {
  elements: readonly ListElement[]
  /** Everybody whom a field of the list can name. */
  users: readonly Person[]
  decimalFormat: DecimalFormat
  texts: { noValue(element: ListElement): string; untitled(): string; noAccess(): string }
}

type Division = Omit<TableViewGroup, 'key' | 'isRoot' | 'groupElementId' | 'subGroups'> & { valueText: string }
type Divide = (entries: readonly ListEntry[], element: ListElement, grouping: GroupingContext) => Division[]

/** Behind every text that people write. */
const lastText = '\uffff'
/** As in a sorted column: É stands beside E. */
function compare(one: number | string, other: number | string): number {
  if (one === lastText || other === lastText) return Number(one === lastText) - Number(other === lastText)
  return compareAscending(one, other, getLanguage())
}
const byText =
  <T>(textOf: (one: T) => string) =>
  (one: T, other: T) =>
    compare(textOf(one), textOf(other))
const typeNameOf = ({ elementcategory }: ListElement): FieldTypeName =>
  elementcategoriesById[elementcategory as FieldTypeId].name
const primaryValue = (entry: ListEntry, element: ListElement) => entry[ControlService.getPrimaryKey(element)]
const inOrder = (divisions: readonly Division[]) =>
  divisions.toSorted(({ sortOrder: one = 0 }, { sortOrder: other = 0 }) => {
    // Who has no value has a number instead of a name, and comes last.
    if (typeof one !== typeof other) return typeof one === 'number' ? 1 : -1
    return compare(one, other)
  })

type ReadValue = (entry: ListEntry, element: ListElement) => string
const readPrimitive: ReadValue = (entry, element) => String(primaryValue(entry, element) ?? '')
const readIds: ReadValue = (entry, element) => {
  const ids = (primaryValue(entry, element) ?? []) as readonly number[]
  return ids.length > 1 ? ids.toSorted((one, other) => one - other).join('-') : String(ids[0] ?? 'empty')
}
const readUuids: ReadValue = (entry, element) =>
  ((primaryValue(entry, element) ?? []) as readonly string[]).toSorted().join('/') || 'empty'

const byPrimitive: Divide = (entries, element, { decimalFormat, texts }) => {
  const isNumber = ['Number', 'Formula'].includes(typeNameOf(element))
  const divisions = Object.entries(groupBy(entries, entry => readPrimitive(entry, element))).map(
    ([valueText, topLevelEntries]): Division => {
      const number = valueText === '' ? null : Number(valueText)
      // Formatted notes are told apart as they are stored, and named as in their cells.
      const shown = isNumber
        ? getFormattedNumberText({ number, listElement: element, decimalFormat })
        : toPlainText(valueText, topLevelEntries[0]?.[`${element.uuid}_textType`])
      return {
        valueText,
        topLevelEntries,
        title: valueText === '' ? texts.noValue(element) : shown,
        sortOrder: isNumber ? (number ?? Number.POSITIVE_INFINITY) : shown || lastText,
        groupElementValue: isNumber ? number : valueText,
      }
    },
  )
  return inOrder(divisions)
}

const byIds =
  <Named extends { id?: number }>(
    resourcesOf: (element: ListElement, grouping: GroupingContext) => readonly Named[],
    nameOf: (resource: Named) => string,
    sortOrderOf: (ids: readonly number[], resources: readonly Named[], names: readonly string[]) => number | string,
  ): Divide =>
  (entries, element, grouping) => {
    const resources = resourcesOf(element, grouping)
    const byId = new Map(resources.map(resource => [resource.id, resource]))
    const divisions = Object.entries(groupBy(entries, entry => readIds(entry, element))).map(
      ([valueText, topLevelEntries]): Division => {
        const known = valueText === 'empty' ? [] : valueText.split('-').map(Number)
        const ids = known.toSorted(byText(id => (byId.has(id) ? nameOf(byId.get(id) as Named) : lastText)))
        const found = ids.flatMap(id => byId.get(id) ?? [])
        const names = found.map(nameOf)
        return {
          valueText,
          topLevelEntries,
          title: joinNames(names) || grouping.texts.noValue(element),
          sortOrder: ids.length ? sortOrderOf(ids, resources, names) : resources.length,
          groupElementValue: ids,
          groupElementValueResources: found as object[] as Resource[],
        }
      },
    )
    return inOrder(divisions)
  }

/** The place of the first category counts most, then that of the second. */
const byCategories = byIds(
  ({ elementData }) => elementData?.predefinedCategories ?? [],
  category => category?.name ?? '',
  (ids, categories) =>
    ids.reduce((sum, id, place) => sum + categories.findIndex(category => category.id === id) * 10 ** -place, 0),
)
const byPersons = byIds(
  (_element, { users }) => users,
  person => person?.displayname ?? '',
  (_ids, _persons, names) => names.join(','),
)

const byReferences: Divide = (entries, element, { texts }) => {
  const records = new Map<string, EntryReference>()
  const recordsOf = (entry: ListEntry) => entry[`${element.uuid}_references_sort` as `${string}_references_sort`] ?? []
  for (const entry of entries) for (const record of recordsOf(entry)) records.set(record.uuid, record)
  const nameOf = (uuid: string) => {
    const { ACCESS_DENIED, displayString } = records.get(uuid) ?? {}
    return ACCESS_DENIED ? texts.noAccess() : (displayString ?? '')
  }
  const divisions = Object.entries(groupBy(entries, entry => readUuids(entry, element))).map(
    ([valueText, topLevelEntries]): Division => {
      const uuids = valueText === 'empty' ? [] : valueText.split('/').toSorted(byText(nameOf))
      const names = joinNames(uuids.map(nameOf))
      return {
        valueText,
        topLevelEntries,
        title: uuids.length ? names || texts.untitled() : texts.noValue(element),
        groupElementValue: uuids,
        groupElementValueResources: uuids.flatMap(uuid => records.get(uuid) ?? []),
      }
    },
  )
  const isEmpty = ({ groupElementValue }: Division) => (groupElementValue as readonly string[]).length === 0
  const ordered = divisions.toSorted(byText(division => (isEmpty(division) ? lastText : (division.title ?? ''))))
  return ordered.map((division, sortOrder) => ({ ...division, sortOrder }))
}

interface GroupDivision {
  divide: Divide
  /** The same for all entries of a group. */
  read: ReadValue
}
const primitive: GroupDivision = { divide: byPrimitive, read: readPrimitive }
/** Null: a table is not grouped by such a field. */
const ways: { readonly [Name in FieldTypeName]: GroupDivision | null } = {
  Textfield: primitive,
  Link: primitive,
  Number: primitive,
  Formula: primitive,
  Categories: { divide: byCategories, read: readIds },
  Persons: { divide: byPersons, read: readIds },
  References: { divide: byReferences, read: readUuids },
  Date: null,
  Checkbox: null,
  Files: null,
  Hierarchy: null,
  Subentries: null,
  Dependencies: null,
  ...noStaticFields,
}
export const canGroupBy = (element: ListElement): boolean => ways[typeNameOf(element)] != null

function divide(group: TableViewGroup, element: ListElement, grouping: GroupingContext): TableViewGroup {
  if (group.subGroups)
    return { ...group, subGroups: group.subGroups.map(subGroup => divide(subGroup, element, grouping)) }
  const way = ways[typeNameOf(element)]
  if (!way) throw new Error('Unsupported groupBy element')
  const { topLevelEntries = [], ...parent } = group
  const subGroups = way.divide(topLevelEntries, element, grouping).map(({ valueText, ...division }) => ({
    ...division,
    key: `${group.key}-${element.uuid}-${valueText}`,
    isRoot: false,
    groupElementId: element.id,
  }))
  return { ...parent, subGroups }
}

/** Those of the first level; without grouping fields the root group alone. */
export function groupEntries(
  topLevelEntries: readonly ListEntry[],
  grouping: GroupingContext,
): readonly TableViewGroup[] {
  const root: TableViewGroup = { key: rootGroupKey, isRoot: true, topLevelEntries }
  if (!grouping.elements.length) return [root]
  return grouping.elements.reduce((group, element) => divide(group, element, grouping), root).subGroups ?? []
}

/** What all entries of an innermost group have in common, and no others. */
export const readGroupValues = (entry: ListEntry, elements: readonly ListElement[]): string =>
  elements.map(element => ways[typeNameOf(element)]?.read(entry, element)).join('\u0000')

/** Of the group of the first level that the entry belongs to. */
export function firstGroupKeyOf(entry: ListEntry, [element]: readonly ListElement[]): string {
  return element ? `${rootGroupKey}-${element.uuid}-${readGroupValues(entry, [element])}` : rootGroupKey
}

/** Of the innermost group that the entry belongs to. */
export const groupKeyOf = (entry: ListEntry, elements: readonly ListElement[]): string =>
  elements.reduce((key, element) => `${key}-${element.uuid}-${readGroupValues(entry, [element])}`, rootGroupKey)

export const getAllGroupKeys = (groups: readonly TableViewGroup[]): string[] =>
  groups.flatMap(({ key, subGroups = [] }) => [key, ...getAllGroupKeys(subGroups)])

/** From the first level down to the group with this key; empty where there is none. */
export function pathTo(key: string, groups: readonly TableViewGroup[]): TableViewGroup[] {
  for (const group of groups) {
    if (group.key === key) return [group]
    const below = pathTo(key, group.subGroups ?? [])
    if (below.length) return [group, ...below]
  }
  return []
}
export const findGroup = (key: string, groups: readonly TableViewGroup[]): TableViewGroup | null =>
  pathTo(key, groups).at(-1) ?? null

interface Filtered {
  groups: readonly TableViewGroup[]
  listElements: readonly ListElement[]
  /** The table's own. */
  filterTree: FilterTree | null
}
/** What the entries of a group have in common. */
export function buildFilterForGroup(
  groupKey: string,
  { groups, listElements, filterTree }: Filtered,
): FilterTree | null {
  if (groupKey === rootGroupKey) return filterTree
  const { term, filterTree: build } = makeFilterTreeBuilder({ listElements })
  const terms = pathTo(groupKey, groups).map(({ groupElementId, groupElementValue }) =>
    term({ elementId: groupElementId as number, modus: filterTermModi.EQUALS, value: groupElementValue }),
  )
  return build({ terms, baseTree: filterTree ?? {} })
}
