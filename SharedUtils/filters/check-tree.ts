import { isPlainObject } from 'es-toolkit'
import type { FilterTerm, FilterTree } from './filter-tree'

const lists = [
  'filterCategories',
  'filterPersons',
  'filterReferences',
  'tagIds',
] as const satisfies readonly (keyof FilterTerm)[]
const isTerm = (value: unknown): value is FilterTerm =>
  isPlainObject(value) && lists.every(key => Array.isArray((value as FilterTerm)[key] ?? []))

/** Nobody builds trees that deep, and reading one takes a step into each node. */
const deepest = 100

/**
 * Whether what came from outside can be read as a filter. A key that no node has is refused: overlooked, it would let
 * every entry pass.
 */
export const isFilterTree = (value: unknown, depth = 0): value is FilterTree =>
  isPlainObject(value) &&
  depth < deepest &&
  Object.entries(value).every(([key, inner]) => {
    if (inner === undefined) return true
    return key === 'TERMS'
      ? Array.isArray(inner) && inner.every(isTerm)
      : (key === 'AND' || key === 'OR') && isFilterTree(inner, depth + 1)
  })
