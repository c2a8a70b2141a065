import { isPlainObject } from 'es-toolkit'
import { type FilterTerm, type FilterTree, getAllFilterTerms } from './filter-tree'

/** Each term is asked of each entry, so no request brings more. */
const maxTerms = 1000
const maxMembers = 10_000
/** Nobody builds trees that deep, and reading one takes a step into each node. */
const maxDepth = 100

/** Numbers may be written as text, and whoever compares with nothing sends null. */
const isSingle = (value: unknown) => value == null || (typeof value !== 'object' && typeof value !== 'function')
const isText = (value: unknown) => value == null || typeof value === 'string' || typeof value === 'number'
const isDate = (value: unknown) => isSingle(value) || value instanceof Date
const isList = (value: unknown) =>
  value == null || (Array.isArray(value) && value.length <= maxMembers && value.every(isSingle))
/** It is compared with true, and never read further. */
const isAnything = () => true

/** Properties that no term has are never read: what older versions left there does no harm. */
const properties: { readonly [Name in keyof Required<FilterTerm>]: (value: unknown) => boolean } = {
  type: isText,
  elementId: isText,
  elementKey: isText,
  modus: isText,
  negated: isSingle,
  text: isText,
  ignoresAccents: isSingle,
  link: isText,
  numberFrom: isSingle,
  numberTo: isSingle,
  dateType: isSingle,
  dateFrom: isDate,
  dateTo: isDate,
  checked: isSingle,
  filterCategories: isList,
  filterPersons: isList,
  filterReferences: isList,
  level: isSingle,
  lower: isSingle,
  upper: isSingle,
  connected: isSingle,
  ancestorUuid: isText,
  includeAncestor: isSingle,
  path: isText,
  tagIds: isList,
  value: isAnything,
}
const checks = Object.entries(properties)

const isTerm = (value: unknown): value is FilterTerm =>
  isPlainObject(value) && checks.every(([name, fits]) => fits((value as Readonly<Record<string, unknown>>)[name]))

function isNode(value: unknown, depth = 0): value is FilterTree {
  return (
    isPlainObject(value) &&
    depth < maxDepth &&
    Object.entries(value).every(([key, inner]) => {
      if (inner === undefined) return true
      if (key === 'TERMS') return Array.isArray(inner) && inner.length <= maxTerms && inner.every(isTerm)
      return (key === 'AND' || key === 'OR') && isNode(inner, depth + 1)
    })
  )
}

/**
 * Whether what came from outside, or was stored by an older version, can be read as a filter: asked of entries, it then
 * never fails. A key that no node has is refused: overlooked, it would let every entry pass.
 */
export const isFilterTree = (value: unknown): value is FilterTree =>
  isNode(value) && getAllFilterTerms(value).length <= maxTerms
