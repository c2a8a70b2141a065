import { expect, test } from 'vitest'
import { aField } from '#shared/entries/testing'
import { arrangeFields, arrangementOf } from './table-view'

const elements = [
  { ...aField('Textfield', 'title', { sortOrder: 1, isPrimary: true }), id: 1, shortId: 'short1' },
  { ...aField('Number', 'price', { sortOrder: 3 }), id: 2, shortId: 'short2' },
  { ...aField('Subentries', 'tree', { sortOrder: 2 }), id: 3, shortId: 'short3' },
]

test.each<[string, object | null, object]>([
  ['no view', null, { column: 'sortOrder', direction: 'asc' }],
  ['an order of its own', { orderBy: [{ elementId: 2, direction: 'desc' }] }, { elementId: 2, direction: 'desc' }],
  ['a field that is gone', { orderBy: [{ elementId: 9 }] }, { column: 'sortOrder', direction: 'asc' }],
  ['an older view', { sortBy: 'short2', sortDirection: 'desc' }, { elementId: 2, direction: 'desc' }],
  ['a tree', { useSubentryHierarchy: true, sortBy: 'gone' }, { elementId: 3, direction: 'asc' }],
])('the entries of an export are in the order of %s', (_case, settings, order) => {
  expect(arrangementOf(settings as never, elements).orderBy).toEqual([order])
})

test('the entries of one group stand together in an export', () => {
  const settings = { groupBy: ['gone', 'price'], orderBy: [{ elementId: 1, direction: 'desc' }] }
  expect(arrangementOf(settings, elements).orderBy).toEqual([
    { elementId: 2, direction: 'asc' },
    { elementId: 1, direction: 'desc' },
  ])
})

test('columns stand as in the view, hidden ones nowhere, and the others behind', () => {
  const settings = { elementOrder: ['price', 'gone', 'title'], title: { isHidden: true } }
  const named = arrangeFields(elements, arrangementOf(settings, elements)).map(({ uuid }) => uuid)
  expect(named).toEqual(['price', 'tree'])
})
