import { expect, test } from 'vitest'
import { Scope, setTexts } from '#client/core'
import type { ListElement } from '#contract/lists'
import uiTexts from '#localization/en/ui.json'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import type { FilterTerm, FilterTree } from '#shared/filters/filter-tree'
import { DefaultListFilter } from './default-list-filter'
import { ListFilter } from './list-filter'
import { anyElement, ListFilterTerm, type TermValues } from './list-filter-term'
import { MODI } from './modes'
import { describeEmptySearch, getSearchText, narrowFilter, searchInFilter } from './search'

const typeNames = Object.keys(elementcategoriesByName) as FieldTypeName[]
const fields = typeNames.map((name, index) => {
  const elementcategory = elementcategoriesByName[name].id
  return { id: index + 1, uuid: name, name, listId: 1, elementcategory } as ListElement
})
const field = (name: FieldTypeName) => fields.find(({ uuid }) => uuid === name) as ListElement
const read = (filterTree: FilterTree) => ListFilter.deserializeFromJSON({ listId: 1, filterTree }, fields)

test.each<[FieldTypeName, TermValues, FilterTerm['modus'], boolean]>([
  ['Number', {}, 'lessOrEqual', false],
  ['Number', { numberFrom: null, numberTo: null }, 'lessOrEqual', false],
  ['Number', { numberFrom: null, numberTo: 0 }, 'lessOrEqual', true],
  ['Textfield', { text: '' }, 'contains', false],
  ['Textfield', { text: 'a' }, 'contains', true],
  ['Date', { dateType: 0 }, null, true],
  ['Subentries', { connected: true }, null, false],
  ['Subentries', { lower: 0 }, null, true],
  ['Categories', { filterCategories: [] }, 'contains', false],
])('a new %s term with %o', (name, values, modus, active) => {
  const term = new ListFilterTerm(field(name), values)
  expect([term.serializeToJSON(), term.active]).toEqual([
    { elementId: field(name).id, modus, negated: false, ...values },
    active,
  ])
})

test('a stored filter comes back as it was, but for terms on fields that are gone', () => {
  const term = (name: FieldTypeName, values: Partial<FilterTerm>) => ({
    elementId: field(name).id,
    negated: false,
    ...values,
  })
  const child = {
    OR: {
      TERMS: [
        term('Textfield', { modus: 'startsWith', text: 'a' }),
        { ...term('Link', { modus: 'isEmpty' }), negated: true },
      ],
    },
  }
  const kept = [
    term('Categories', { modus: 'contains', filterCategories: [1] }),
    { elementId: anyElement.id, modus: 'contains', negated: false, text: 'b' },
  ]
  const filter = read({
    AND: { ...child, TERMS: [kept[0], { elementId: 99, modus: 'contains', text: 'c' }, kept[1]] },
  } as FilterTree)
  const written = { AND: { ...child, TERMS: kept } }
  expect([filter.buildFilterCriteria(), filter.termCount, filter.isStatic]).toEqual([written, 2, true])
  // Their order is that of the filter in words.
  expect(Object.keys(filter.buildFilterCriteria().AND ?? {})).toEqual(['OR', 'TERMS'])
  expect([filter.getActiveTermStrings(), filter.getActiveTermStrings(anyElement)]).toEqual([['b', 'a'], ['b']])
  // A mode that the type does not offer would let every entry pass.
  expect(
    read({ AND: { TERMS: [term('Categories', { modus: 'startsWith', filterCategories: [1] })] } }).findTerms()[0]
      ?.modus,
  ).toBe(MODI.CONTAINS)
})

test('a term counts when it has a value, and whoever shows the filter follows every edit', () => {
  const filter = new ListFilter(1)
  const shown: unknown[] = []
  const told: unknown[] = []
  const scope = new Scope('test')
  scope.createEffect(() => void shown.push(filter.findTerms().map(({ text, modus }) => [modus?.serverName, text])))
  filter.onChange(() => told.push(filter.buildFilterCriteria()))

  const term = filter.addTerm(field('Textfield'))
  expect([filter.getTotal(), filter.buildFilterCriteria(), filter.serializeToJSON().filterTree]).toMatchObject([
    0,
    { AND: { TERMS: [] } },
    { AND: { TERMS: [{ elementId: field('Textfield').id }] } },
  ])
  term.text = 'a'
  term.active = true
  filter.filterCriteriaChanged()
  filter.removeTerm(term)
  expect(shown.at(-2)).toEqual([['contains', 'a']])
  expect([shown.at(-1), told, filter.termCount]).toMatchObject([[], [{ AND: { TERMS: [{ text: 'a' }] } }], 0])
  scope.end()
})

test('a search narrows every filter, and changes no saved one', () => {
  const either = { OR: { TERMS: [{ elementId: field('Link').id, modus: 'isEmpty', negated: false }] } } as FilterTree
  const saved = ListFilter.deserializeFromJSON({ id: 5, uuid: 'saved', listId: 1, filterTree: either }, fields)
  const searched = searchInFilter(saved, 'owl', fields)
  expect([searched.isStatic, getSearchText(searched), saved.buildFilterCriteria()]).toEqual([true, 'owl', either])
  expect(searched.buildFilterCriteria()).toMatchObject({
    AND: { ...either, TERMS: [{ elementId: anyElement.id, text: 'owl', ignoresAccents: true }] },
  })
  // A view that keeps the search finds the same when it is opened again.
  expect(read(searched.buildFilterCriteria()).buildFilterCriteria()).toEqual(searched.buildFilterCriteria())
  // The editor of filters shows the outermost terms.
  expect(searchInFilter(searched, '', fields).buildFilterCriteria()).toEqual(either)

  const narrowed = narrowFilter(saved, fields, next => void next.addTerms([field('Checkbox')]))
  expect([saved.buildFilterCriteria(), narrowed.serializeToJSON().filterTree]).toMatchObject([
    either,
    { AND: { ...either, TERMS: [{ elementId: field('Checkbox').id }] } },
  ])
  const checkbox = field('Checkbox')
  const addCheckbox = (next: ListFilter) => void next.addTerm(field('Checkbox'))
  const again = narrowFilter(narrowed, fields, addCheckbox, checkbox).serializeToJSON().filterTree
  expect(again).toMatchObject({ AND: { ...either, TERMS: [{ elementId: checkbox.id }] } })
  const usual = DefaultListFilter({ currentUser: null, list: { id: 1 } })
  expect(searchInFilter(usual, 'owl', fields)).toBe(usual)
  expect(usual.findTerms()).toHaveLength(1)
})

test.each([
  ['31/12', true],
  ['31.12.', true],
  ['2026-12-31', true],
  ['10.50', false],
  ['Tea', false],
])('whoever searched for %s in vain reads where dates are found: %s', (search, isTold) => {
  setTexts(uiTexts)
  expect(describeEmptySearch(search).includes('doesn’t look at dates')).toBe(isTold)
})
