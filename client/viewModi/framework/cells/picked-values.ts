/** What a field keeps of values that come from outside. Any page can write to the clipboard. */
import type { NewEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesById, type ValueDefinition } from '#shared/elements/element-categories'

const isOfKind = (value: unknown, { type }: ValueDefinition): boolean => {
  if (value === null || value === undefined) return value === null
  if (type === 'array') return Array.isArray(value)
  if (type === 'json') return typeof value === 'object'
  if (type === 'boolean') return typeof value === 'boolean'
  return typeof value === (type === 'float' || type === 'integer' ? 'number' : 'string')
}

/** The values that this very field could hold, and nothing else. */
export function pickValues(values: object, { uuid, elementcategory }: ListElement): NewEntry {
  const { businessDataDefinition } = elementcategoriesById[elementcategory] as {
    businessDataDefinition?: Readonly<Record<string, ValueDefinition>>
  }
  const stored = Object.entries(businessDataDefinition ?? {}).filter(([, kind]) => kind.createColumnInDatabase)
  const picked = stored.flatMap(([name, kind]) => {
    const key = `${uuid}_${name}`
    const value = (values as Record<string, unknown>)[key]
    return isOfKind(value, kind) ? [[key, value]] : []
  })
  return Object.fromEntries(picked) as NewEntry
}
