import { isPlainObject } from 'es-toolkit'
import { type FilterTerm, type FilterTree, getAllFilterTerms } from './filter-tree'

const lists = [
  'filterCategories',
  'filterPersons',
  'filterReferences',
  'tagIds',
] as const satisfies readonly (keyof FilterTerm)[]
const texts = [
  'modus',
  'text',
  'link',
  'ancestorUuid',
  'path',
  'elementKey',
] as const satisfies readonly (keyof FilterTerm)[]

/** Each term is asked of each entry, so no request brings more. */
const mostTerms = 1000
const mostMembers = 10_000
/** Nobody builds trees that deep, and reading one takes a step into each node. */
const deepest = 100

const isTerm = (value: unknown): value is FilterTerm => {
  if (!isPlainObject(value)) return false
  const term: Partial<Record<string, unknown>> = value
  const isList = (list: unknown) => list == null || (Array.isArray(list) && list.length <= mostMembers)
  const isText = (text: unknown) => text == null || typeof text === 'string' || typeof text === 'number'
  return lists.every(key => isList(term[key])) && texts.every(key => isText(term[key]))
}

function isNode(value: unknown, depth = 0): value is FilterTree {
  return (
    isPlainObject(value) &&
    depth < deepest &&
    Object.entries(value).every(([key, inner]) => {
      if (inner === undefined) return true
      if (key === 'TERMS') return Array.isArray(inner) && inner.length <= mostTerms && inner.every(isTerm)
      return (key === 'AND' || key === 'OR') && isNode(inner, depth + 1)
    })
  )
}

/**
 * Whether what came from outside can be read as a filter. A key that no node has is refused: overlooked, it would let
 * every entry pass.
 */
export const isFilterTree = (value: unknown): value is FilterTree =>
  isNode(value) && getAllFilterTerms(value).length <= mostTerms
