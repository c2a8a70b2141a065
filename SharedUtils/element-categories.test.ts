import { expect, expectTypeOf, test } from 'vitest'
import { type EntryValueKey, type EntryValues, elementcategoriesById, type FieldTypeId, TavrikElementcategories, type ValueKey } from './element-categories'

test.each(TavrikElementcategories.map(type => [type.name, type] as const))('%s holds together', (_name, type) => {
  const values = Object.entries(type.businessDataDefinition)
  expect(elementcategoriesById[type.id]).toBe(type)
  expect(values.filter(([, value]) => value.primary)).toHaveLength(type.isStatic ? 0 : 1)
  expect(Object.keys(type.businessDataDefinition)).toEqual(expect.arrayContaining(Object.keys(type.businessDataDefaults)))
  expect(Object.keys(type.elementDataDefinition)).toEqual(Object.keys(type.elementDataDefaults))
  if (!type.isStatic) expect(type.businessDataDefinition).toHaveProperty(type.sortKey)
  for (const key of ['id', 'shortId', 'uuid'] as const) expect(TavrikElementcategories.filter(other => other[key] === type[key])).toEqual([type])
})

test('names and kinds of entry values are known to the compiler', () => {
  interface Category {
    name: string
  }
  interface Entry extends EntryValues {
    uuid: string
    created_by: number
    [categories: `${string}_categories_sort`]: Category[]
  }
  const read = (entry: Entry, field: string) => {
    expectTypeOf(entry[`${field}_endDate`]).toEqualTypeOf<string | null | undefined>()
    expectTypeOf(entry[`${field}_references`]).toEqualTypeOf<string[] | undefined>()
    expectTypeOf(entry[`${field}_value`]).toEqualTypeOf<string | number | null | undefined>()
    expectTypeOf(entry[`${field}_categories_sort`]).toEqualTypeOf<Category[] | undefined>()
    // @ts-expect-error no type has such a value
    return entry[`${field}_startDate`]
  }
  expect(read({ uuid: 'e', created_by: 1 }, 'f')).toBeUndefined()
  expectTypeOf<FieldTypeId<'Date'>>().toEqualTypeOf<4>()
  expectTypeOf<ValueKey<'Created_at'>>().toBeNever()
  expectTypeOf<'f_link'>().not.toExtend<EntryValueKey<'Date'>>()
})
