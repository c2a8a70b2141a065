/**
 * Whoever may not see a field reads no filter by it either: its terms would tell what the field holds. What they make of a
 * filter leaves these terms in it. The conditions of a form stay whole: they go by what it asks.
 */
import { isEqual, isPlainObject, mapValues, omit, pick } from 'es-toolkit'
import { combineFilterTrees, type FilterNode, type FilterTerm, type FilterTree } from '#shared/filters/filter-tree'
import { seesElement } from '#shared/lists/sees-element'
import { findRecord } from '../lists/records'
import { type AccessTarget, findRight, listTarget, type ReadContext } from '../rights/rights'

type IsHidden = (term: FilterTerm) => boolean
/** A view, a saved filter, or a part of one. */
interface Filtering {
  filterTree?: object
  settings?: Record<string, unknown>
}

/** Undefined where none of these records asks for such a field. What lies in a folder asks for those of any list. */
function findHidden(from: ReadContext, place: AccessTarget, ...records: unknown[]): IsHidden | undefined {
  if (place.resourceType === 'List' && !findRight(from, place)?.elementRestrictions) return undefined
  const ids = new Set<number>()
  JSON.stringify(records, (name, value) => {
    if (name === 'elementId' && Number.isInteger(Number(value))) ids.add(Number(value))
    return value
  })
  const hidden = [...ids].filter(id => {
    const field = findRecord(from.database, 'elements', id)
    const right = field && findRight(from, listTarget(field.listId), { evenIfArchived: true })
    return field && !(right && seesElement(right, field))
  })
  return hidden.length ? ({ elementId }) => hidden.includes(Number(elementId)) : undefined
}

function inFilters<T extends object>(record: T, change: <Part>(part: Part, name: keyof Filtering) => Part): T {
  const { filterTree, settings } = record as Filtering
  const { pages } = settings ?? {}
  return {
    ...record,
    ...(filterTree && { filterTree: change(filterTree, 'filterTree') }),
    ...(settings && {
      settings: { ...change(omit(settings, ['pages']), 'settings'), ...(pages !== undefined && { pages }) },
    }),
  }
}

const changeTerms = <T>(held: T, change: (terms: FilterTerm[]) => FilterTerm[]): T =>
  JSON.parse(JSON.stringify(held), (name, value) => {
    if (name === 'TERMS' && Array.isArray(value)) {
      const terms = change(value)
      // Every entry would pass an empty one beside others.
      return terms.length ? terms : undefined
    }
    return (name === 'AND' || name === 'OR') && isEqual(value, {}) ? undefined : value
  })
/** Only that there is such a term: readers are told that a part of the filter doesn't count for them. */
const blur = <T>(held: T, isHidden: IsHidden): T =>
  changeTerms(held, terms => terms.map(term => (isHidden(term) ? pick(term, ['elementId']) : term)))
const drop = <T>(held: T, isHidden: IsHidden): T => changeTerms(held, terms => terms.filter(term => !isHidden(term)))

export function blurHiddenTerms<T extends object>(from: ReadContext, place: AccessTarget, record: T): T {
  const isHidden = findHidden(from, place, record)
  return isHidden ? inFilters(record, part => blur(part, isHidden)) : record
}

const isTree = (value: object): value is FilterTree => 'AND' in value || 'OR' in value
const uuidOf = (value: unknown) => (value as { uuid?: unknown } | null)?.uuid

const findAlternatives = ({ AND, OR }: FilterNode): readonly FilterTerm[] =>
  OR?.TERMS ?? (AND ? findAlternatives(AND) : [])
/** Where no others are left they are left out: alone, each entry would have to meet one of them. */
function addAlternatives(node: FilterNode, terms: readonly FilterTerm[]): FilterNode {
  const { AND, OR } = node
  if (OR?.TERMS?.length) return { ...node, OR: { ...OR, TERMS: [...OR.TERMS, ...terms] } }
  return AND ? { ...node, AND: addAlternatives(AND, terms) } : node
}

function keep<T>(stored: unknown, given: T, isHidden: IsHidden): T {
  if (typeof stored !== 'object' || stored === null) return given === undefined ? given : drop(given, isHidden)
  if (Array.isArray(stored) && Array.isArray(given)) {
    const findStored = (next: unknown) => uuidOf(next) && stored.find(each => uuidOf(each) === uuidOf(next))
    return given.map(next => keep(findStored(next), next, isHidden)) as T
  }
  if (isTree(stored)) {
    if (isEqual(blur(stored, isHidden), given)) return stored as T
    const TERMS = stored.AND?.TERMS?.filter(isHidden) ?? []
    const seen = drop(given as FilterTree | null, isHidden)
    const own = seen && addAlternatives(seen, findAlternatives(stored).filter(isHidden))
    return (TERMS.length ? combineFilterTrees(own, { AND: { TERMS } }) : own) as T
  }
  const inner = stored as Readonly<Record<PropertyKey, unknown>>
  return isPlainObject(given) ? (mapValues(given, (next, name) => keep(inner[name], next, isHidden)) as T) : given
}

/** `given`: what somebody made of the record as they were shown it, or of nothing. */
export function keepHiddenTerms<T extends object>(
  from: ReadContext,
  place: AccessTarget,
  stored: object | undefined,
  given: T,
): T {
  const isHidden = findHidden(from, place, stored, given)
  return isHidden
    ? inFilters(given, (part, name) => keep((stored as Filtering | undefined)?.[name], part, isHidden))
    : given
}
