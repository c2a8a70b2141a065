/** A filter in words: "Stage contains To do and Due is this month". Reads like the tree is built, without brackets. */
import { keyBy } from 'es-toolkit'
import { getDateFilterOptions } from '#client/controls'
import { getEntryDisplayString, ifRefused, joinNames, type Needs, type TextKey, text } from '#client/core'
import { anyElement, type FilterElement, findModus } from '#client/filters'
import { writeNumber } from '#client/ui'
import type { FilterTree, ListEntry } from '#contract/entries'
import type { List } from '#contract/lists'
import type { User } from '#contract/users'
import { dateTimeFilterModi, filterOperators, filterTermModi } from '#shared/constants/data-model/filters'
import { readBound } from '#shared/dates/date-range'
import { getDateDisplayString } from '#shared/dates/display'
import { type DateInput, getZone } from '#shared/dates/zones'
import { elementcategoriesById, type FieldTypeId, type FieldTypeName } from '#shared/elements/element-categories'
import {
  type FilterNode,
  type FilterTerm,
  getAllFilterTerms,
  isFilterEmpty,
  type FilterTree as Tree,
} from '#shared/filters/filter-tree'

/** A field of one list, or one that stands for those of several lists and is known by its key. */
type NamedElement = FilterElement & { key?: string }
interface Question {
  filterTree: FilterTree | null | undefined
  elements: readonly NamedElement[]
  list?: List | null
}
export type StringifyFilterTree = (question: Question) => string | Promise<string>

declare module '#client/core' {
  interface Services {
    stringifyFilterTree: StringifyFilterTree
  }
}

interface FilterNames {
  elements: Readonly<Record<string, NamedElement>>
  users: Readonly<Record<number, User>>
  /** By the uuids of those below which others are looked for. */
  ancestors: Readonly<Record<string, ListEntry>>
  countEntries(count: number): string
  writeDay(date: DateInput): string | undefined
  writeNumber(number: number): string
}

const quoted = (value: unknown) => text('FILTERS.QUOTED', { value: String(value ?? '') })
/** An open end is left out. */
const range = (...ends: readonly unknown[]) =>
  ends.filter(end => end !== null && end !== undefined && end !== '').join(' – ')

function dateRange({ dateType, dateFrom, dateTo }: FilterTerm, { writeDay }: FilterNames): string {
  if (dateType !== dateTimeFilterModi.CUSTOM) return ''
  const [first, last] = [dateFrom, dateTo].map(date => date && writeDay(date))
  // Alone it would read as that day.
  if (first && !last) return text('FILTERS.FROM_DAY', { day: first })
  if (last && !first) return text('FILTERS.UNTIL_DAY', { day: last })
  return range(...new Set([first, last]))
}

function namesOfPersons({ filterPersons = [] }: FilterTerm, { users }: FilterNames): string {
  return joinNames(filterPersons.map(id => users[id]?.fullname ?? text('UNKNOWN_USER')))
}

/** "“Brand guide” with Subtasks": the entry itself is the first that passes. */
function sayBranch(term: FilterTerm, { ancestors }: FilterNames, field: string): string {
  const { ancestorUuid, includeAncestor, negated, lower, upper, connected } = term
  const ancestor = ancestors[ancestorUuid ?? '']
  const entry = ancestor ? getEntryDisplayString(ancestor) : text('ERRORS.NOT_FOUND.NAME')
  const name = text(includeAncestor ? 'FILTERS.ENTRY_WITH_BRANCH' : 'FILTERS.BRANCH_OF_ENTRY', { entry, field })
  const branch = negated ? text('FILTERS.NOT', { name }) : name
  const isLimited = Boolean(lower) || upper != null || typeof connected === 'boolean'
  return isLimited ? joinNames([branch, levels(term)]) : branch
}

function levels({ lower, upper, connected }: FilterTerm): string {
  const depth = text('CONTROLS.HIERARCHY.FILTER_LEVEL', {
    level: range((lower ?? 0) + 1, upper == null ? '' : upper + 1),
  })
  if (typeof connected !== 'boolean') return depth
  return joinNames([depth, text(connected ? 'CONNECTED_ENTRIES' : 'UNCONNECTED_ENTRIES')])
}

type Say = (term: FilterTerm, known: FilterNames, element: NamedElement) => string
const sayDependencies: Say = ({ filterReferences = [] }, { countEntries }) => countEntries(filterReferences.length)
/** Of another list, whose entries have another name. */
const sayReferences: Say = ({ filterReferences = [] }) =>
  text('LIST_ENTRIES.COUNT', { count: filterReferences.length, entryType: 'other' })
/** Equal numbers are held as both ends of a range. */
const sayNumbers: Say = ({ numberFrom, numberTo }, known) => {
  const given = [numberFrom, numberTo].filter(number => number != null && number !== '')
  return range(...new Set(given.map(number => known.writeNumber(Number(number)))))
}
/** Null: the name of the field and the way to compare say enough. */
const values: { readonly [Name in FieldTypeName]: Say | null } = {
  Textfield: term => quoted(term.text),
  Files: term => quoted(term.text),
  Link: term => quoted(term.link),
  Checkbox: ({ checked, negated }) =>
    text(
      (checked === 'selected') === !negated ? 'CONTROLS.CHECKBOX.FILTER_CHECKED' : 'CONTROLS.CHECKBOX.FILTER_UNCHECKED',
    ),
  Categories({ filterCategories = [] }, _known, { elementData, key }) {
    const nameOf = (wanted: unknown) =>
      elementData?.predefinedCategories?.find(
        category => (key ? (category as { key?: unknown }).key : category.id) === wanted,
      )?.name ?? ''
    return joinNames(filterCategories.map(nameOf))
  },
  Number: sayNumbers,
  Formula: sayNumbers,
  Date: dateRange,
  Created_at: dateRange,
  Updated_at: dateRange,
  Deprecated_at: dateRange,
  Persons: namesOfPersons,
  Created_by: namesOfPersons,
  Updated_by: namesOfPersons,
  Deprecated_by: namesOfPersons,
  References: sayReferences,
  Dependencies: sayDependencies,
  Subentries: levels,
  Hierarchy: null,
}

/** What is chosen for these says all. */
const speakForThemselves: ReadonlySet<FieldTypeName> = new Set(['Subentries', 'Checkbox'] as const)

function sayTerm(term: FilterTerm, known: FilterNames): string {
  const { elementId, elementKey, modus, negated, dateType } = term
  const element = known.elements[elementKey ?? elementId ?? '']
  const type = element && elementcategoriesById[element.elementcategory as FieldTypeId].name
  const name = element?.name ?? text('LIST_ADD_ONS.ICAL_LINK.UNKNOWN_ELEMENT')

  if (type === 'Subentries' && term.ancestorUuid) return sayBranch(term, known, name)

  function sayMode(): string {
    if (dateType === dateTimeFilterModi.CUSTOM) return ''
    if (dateType !== undefined) {
      const name = getDateFilterOptions().find(option => option.dateType === dateType)?.name ?? ''
      return negated ? text('FILTERS.NOT', { name }) : name
    }
    const mode = type && speakForThemselves.has(type) ? null : findModus(modus)
    return mode ? text(negated ? mode.negatedTranslateId : mode.translateId) : ''
  }
  const hasValue =
    modus !== filterTermModi.EMPTY && modus !== filterTermModi.CONTAINS_CURRENT_USER && type !== undefined
  const value = hasValue ? (values[type]?.(term, known, element as NamedElement) ?? '') : ''
  return [name, sayMode(), value].filter(Boolean).join(' ')
}

/** What stands first in the tree is said first. */
function sayNode(node: FilterNode, operator: 'AND' | 'OR', known: FilterNames): string {
  const word = text(filterOperators[operator].translateId as TextKey)
  const parts = Object.entries(node).flatMap(([key, inner]) => {
    if (key === 'TERMS') return (inner as readonly FilterTerm[]).map(term => sayTerm(term, known))
    if (key === 'AND' || key === 'OR') return sayNode(inner as FilterNode, key, known)
    console.error(`Unsupported filter tree key: ${key}`, inner)
    return []
  })
  return parts.filter(Boolean).join(` ${word} `)
}

/** At once, unless people or entries are named in it that have to be loaded. */
export const makeStringifyFilterTree =
  ({
    TavrikStore,
    AppRules,
    AuthenticationService,
  }: Needs<'TavrikStore' | 'AppRules' | 'AuthenticationService'>): StringifyFilterTree =>
  ({ filterTree, elements, list }) => {
    const named = { ...AppRules.getTranslateValues({ list }) }
    const tree = filterTree as Tree | null | undefined
    if (!tree || isFilterEmpty(tree)) return text('ALL_ENTRIES', named)
    const say = ([users, ancestors]: readonly [readonly User[], readonly ListEntry[]]) =>
      sayNode(tree, 'AND', {
        elements: keyBy([anyElement as NamedElement, ...elements], ({ key, id }) => key ?? id ?? ''),
        users: keyBy(users, ({ id }) => id),
        ancestors: keyBy(ancestors, ({ uuid }) => uuid),
        countEntries: count => text('ENTRY_COUNT', { ...named, count }),
        writeDay: bound =>
          getDateDisplayString({
            startDate: readBound(bound, getZone(AuthenticationService.getTimezone())),
            timezone: AuthenticationService.getTimezone(),
            userSettings: AuthenticationService.getUserSettings(),
          }),
        writeNumber: number => writeNumber(number, AuthenticationService.getUserSettings().decimalFormat),
      })
    const terms = getAllFilterTerms(tree)
    const ids = [...new Set(terms.flatMap(({ filterPersons = [] }) => filterPersons))]
    const uuids = [...new Set(terms.flatMap(({ ancestorUuid }) => ancestorUuid ?? []))]
    const listId = list?.id
    const hasAncestors = listId !== undefined && uuids.length > 0
    if (!ids.length && !hasAncestors) return say([[], []])
    return Promise.all([
      ids.length ? TavrikStore.users().loadByIds(ids) : [],
      hasAncestors
        ? TavrikStore.entries({ listId }).loadViaUUID({ uuids, allowDeprecated: true }).catch(ifRefused([]))
        : [],
    ]).then(say)
  }
