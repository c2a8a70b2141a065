/*
 * Holds the table of field types to its own rules, one case per type, and then the derived name
 * types to theirs. The second test rests mainly on the type checker, since its `expectTypeOf`
 * lines check nothing at run time.
 */
import { expect, expectTypeOf, test } from 'vitest'
import {
  type EntryValueKey,
  elementcategoriesById,
  type FieldTypeId,
  TavrikElementcategories,
  type ValueKey,
} from './element-categories'

test.each(TavrikElementcategories.map(type => [type.name, type] as const))('%s holds together', (_name, type) => {
  const values = Object.entries(type.businessDataDefinition)
  expect(elementcategoriesById[type.id]).toBe(type)
  expect(values.filter(([, value]) => value.primary)).toHaveLength(type.isStatic ? 0 : 1)
  expect(Object.keys(type.businessDataDefinition)).toEqual(
    expect.arrayContaining(Object.keys(type.businessDataDefaults)),
  )
  // Key order counts as well, because two arrays are compared.
  expect(Object.keys(type.elementDataDefinition)).toEqual(Object.keys(type.elementDataDefaults))
  if (!type.isStatic) expect(type.businessDataDefinition).toHaveProperty(type.sortKey)
  for (const key of ['id', 'shortId', 'uuid'] as const)
    expect(TavrikElementcategories.filter(other => other[key] === type[key])).toEqual([type])
})

test('the names of entry values are known to the compiler', () => {
  const name = (field: string): EntryValueKey<'Date'> => `${field}_endDate`
  // @ts-expect-error a link has no end
  const wrong = (field: string): EntryValueKey<'Link'> => `${field}_endDate`
  // At run time both give 'f_endDate'; only the compiler tells them apart.
  expect(name('f')).toBe(wrong('f'))
  expectTypeOf<ValueKey<'Created_at'>>().toBeNever()
  expectTypeOf<FieldTypeId<'Date'>>().toEqualTypeOf<4>()
})
