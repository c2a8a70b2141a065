import { expect, test } from 'vitest'
import { ListFilter } from '#client/filters'
import type { FilterTree } from '#contract/entries'
import { taskFields } from '#shared/entries/testing'
import type { OpenListView } from '../open-view'
import { isFilterOfView, readFilterOfView, setFilterOfView } from './filter-of-view'

const filterTree: FilterTree = {
  AND: { TERMS: [{ elementId: taskFields[0]?.id, modus: 'contains', negated: false, text: 'bag' }] },
}
const read = (saved: object) => ListFilter.deserializeFromJSON({ listId: 1, filterTree, ...saved }, taskFields)
const terms = { type: 'terms', filterTree }

test.each([
  ['a filter that nobody saved', read({}), true, terms],
  ['a saved one', read({ id: 5, isPublic: true }), true, { type: 'saved', filterId: 5 }],
  ['one that only its owner can read, in a shared view', read({ id: 5, isPublic: false }), true, terms],
  ['the same in their own view', read({ id: 5, isPublic: false }), false, { type: 'saved', filterId: 5 }],
  ['none', null, true, { type: 'none' }],
])('a view opens with %s, whatever it had before', (_which, filter, isPublic, expected) => {
  for (const settings of [{}, { filter: { OR: filterTree }, filterId: null }, { filter: filterTree, filterId: 7 }]) {
    const view = { isPublic, settings, extendSettings: (added: object) => Object.assign(settings, added) }
    setFilterOfView(view as unknown as OpenListView, filter)
    expect(readFilterOfView(settings)).toEqual(expected)
    expect(isFilterOfView(settings, filter ?? new ListFilter(1))).toBe(true)
  }
})

test('a view that has taken over a saved filter opens with it, also where a term has no value yet', () => {
  const waiting = { elementId: taskFields[0]?.id, modus: 'contains', negated: false }
  const whole = { AND: { TERMS: [...(filterTree as { AND: { TERMS: object[] } }).AND.TERMS, waiting] } }
  expect(isFilterOfView({ filter: whole, filterId: null }, read({ id: 5, filterTree: whole }))).toBe(true)
})
