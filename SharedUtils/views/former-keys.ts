/**
 * Views across lists name fields and categories by keys. Older clients wrote other keys for the same: these are
 * rewritten when read.
 */
import { isPlainObject, mapValues } from 'es-toolkit'

const firstOfType = {
  'primary-element': 'title',
  'first-date-element': 'dueDate',
  'first-categories-element': 'stage',
  'first-persons-element': 'assignments',
  'first-number-element': 'workload',
}
const bareRoles = [
  'title',
  'dueDate',
  'stage',
  'assignments',
  'workload',
  'notes',
  'files',
  'tags',
  'subtasks',
  'dependencies',
]
const roles = new Map([...Object.entries(firstOfType), ...bareRoles.map(role => [role, role] as const)])

export const normalizeVirtualElementKey = (key: string): string => (roles.has(key) ? `role:${roles.get(key)}` : key)

export function normalizeVirtualCategoryKey(key: string): string {
  if (/^(role|name):/.test(key)) return key
  return /^(projects|base):(todo|done)$/.test(key) ? key.replace(/^\w+/, 'role') : `name:${key}`
}

/** Stored settings may hold anything under these names. */
const each = (normalize: (key: string) => string) => {
  const inValue = (value: unknown): unknown =>
    Array.isArray(value) ? value.map(inValue) : typeof value === 'string' ? normalize(value) : value
  return inValue
}
const inElementKeys = each(normalizeVirtualElementKey)
const inCategoryKeys = each(normalizeVirtualCategoryKey)

/** In the terms of a tree, or the options of an order. */
function inTerms(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(inTerms)
  if (!isPlainObject(value)) return value
  if (!value.elementKey) return mapValues(value, inTerms)
  return {
    ...value,
    elementKey: inElementKeys(value.elementKey),
    ...(value.filterCategories && { filterCategories: inCategoryKeys(value.filterCategories) }),
  }
}

const holdingKeys = [
  'groupByElementKey',
  'secondaryGroupByElementKey',
  'colorByElementKey',
  'aggregateByElementKey',
  'groupByElementKeys',
]

export const normalizeViewSettings = (settings: Readonly<Record<string, unknown>>): Record<string, unknown> =>
  mapValues(settings, (value, name) => {
    if (name === 'filterTree' || name === 'orderBy') return inTerms(value)
    return holdingKeys.includes(name) ? inElementKeys(value) : value
  })
