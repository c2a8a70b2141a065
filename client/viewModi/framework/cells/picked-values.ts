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

function findStored({ uuid, elementcategory }: ListElement): [key: string, kind: ValueDefinition][] {
  const { businessDataDefinition } = elementcategoriesById[elementcategory] as {
    businessDataDefinition?: Readonly<Record<string, ValueDefinition>>
  }
  return Object.entries(businessDataDefinition ?? {}).flatMap(([name, kind]) =>
    kind.createColumnInDatabase ? [[`${uuid}_${name}`, kind]] : [],
  )
}

/** The values that this very field could hold, and nothing else. */
export const pickValues = (values: object, element: ListElement): NewEntry =>
  Object.fromEntries(
    findStored(element).flatMap(([key, kind]) => {
      const value = (values as Record<string, unknown>)[key]
      return isOfKind(value, kind) ? [[key, value]] : []
    }),
  ) as NewEntry

/** Of a field that holds nothing. */
export const emptyValues = (element: ListElement): NewEntry =>
  Object.fromEntries(findStored(element).map(([key]) => [key, null]))
