import type { FilterTree } from '#shared/filters/filter-tree'

const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null && !Array.isArray(value)

/** Whether what came from outside is made of nodes and terms. What a term compares with is the filters' business. */
export const isFilterTree = (value: unknown): value is FilterTree =>
  isRecord(value) &&
  Object.entries(value).every(([key, inner]) =>
    key === 'TERMS' ? Array.isArray(inner) && inner.every(isRecord) : ['AND', 'OR'].includes(key) && isFilterTree(inner),
  )
