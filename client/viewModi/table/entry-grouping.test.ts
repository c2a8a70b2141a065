import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { aField, anEntry } from '#shared/entries/testing'
import { findChanges } from '#shared/sorting/entry-changes'
import { compileOrder } from '#shared/sorting/entry-order'
import { makeRandom } from '#shared/utils/random'
import { makeColumnSums, type SummedColumn } from './column-sums'
import { makeEntryGrouping } from './entry-grouping'
import { firstGroupKeyOf, groupEntries } from './groups'

const categories = [1, 2, 3].map(id => ({ id, uuid: `${id}`, name: `Stage ${id}`, colorHex: '' }))
const stage = aField('Categories', 'stage', { elementData: { predefinedCategories: categories } })
const size = aField('Textfield', 'size')
const hours = aField('Number', 'hours')
const texts = { noValue: () => 'none', untitled: () => 'untitled', noAccess: () => 'no access' }

test('whatever changes, the groups and their sums are those of a table that was just opened', () => {
  const { below, next } = makeRandom(11)
  const order = compileOrder([{ elementId: hours.id, direction: 'asc' }], { listElements: [stage, size, hours] })
  const make = (uuid: string): ListEntry =>
    anEntry(uuid, {
      sortOrder: below(50),
      stage_categories: next() < 0.2 ? null : [1 + below(3), ...(below(4) ? [] : [1])],
      size_text: ['S', 'M', null][below(3)],
      hours_number: below(5) ? below(1000) / 100 : null,
    } as object)
  const grouping = { elements: [stage, size], decimalFormat: 1, texts } as const
  const kept = makeEntryGrouping(grouping, order)
  const columns: SummedColumn[] = [
    { element: hours, kind: 'sum' },
    { element: hours, kind: 'max' },
    { element: hours, kind: 'avg' },
    { element: size, kind: 'not_empty' },
  ]
  const groupKeyOf = (entry: ListEntry) => firstGroupKeyOf(entry, grouping.elements)
  const sums = makeColumnSums(columns, groupKeyOf)
  let entries = order.sort(Array.from({ length: 60 }, (_, index) => make(`e${index}`)))
  kept.update(entries)
  sums.update(entries, null)
  for (let step = 0; step < 400; step++) {
    const place = below(entries.length + 1)
    const changed = below(3) ? [make(entries[place]?.uuid ?? `n${step}`)] : []
    const before = entries
    entries = order.sort(entries.toSpliced(place, below(2) || changed.length, ...changed))
    const groups = kept.update(entries)
    sums.update(entries, findChanges(before, entries))
    if (step % 20) continue
    expect(groups).toEqual(groupEntries(entries, { ...grouping, users: [] }))
    const anew = makeColumnSums(columns, groupKeyOf)
    anew.update(entries, null)
    const all = (from: typeof sums) =>
      [undefined, ...groups.map(({ key }) => key)].map(key =>
        columns.map((_, column) => from.read(column, key)?.toFixed(6)),
      )
    expect(all(sums)).toEqual(all(anew))
  }
})

test('figures are those of the numbers that are there: an empty cell is no nought', () => {
  const columns = (['avg', 'sum'] as const).map(kind => ({ element: hours, kind }))
  const sums = makeColumnSums(columns, ({ uuid }) => uuid.slice(0, 1))
  const make = (uuid: string, number: number | null) => anEntry(uuid, { hours_number: number } as object)
  const entries = [make('a1', 7.5), make('a2', null), make('a3', 0), make('b1', null)]
  sums.update(entries, null)
  expect([sums.read(0), sums.read(0, 'a'), sums.read(0, 'b')]).toEqual([3.75, 3.75, undefined])
  expect([sums.read(1, 'a'), sums.read(1, 'b')]).toEqual([7.5, undefined])
  const later = entries.with(1, make('a2', 3))
  sums.update(later, findChanges(entries, later))
  expect(sums.read(0, 'a')).toBe(3.5)
})

test('groups of formatted notes are named and ordered as in their cells', () => {
  const notes = (uuid: string, text: string) => anEntry(uuid, { size_text: text, size_textType: 'markdown' } as object)
  const entries = [notes('a', '# Zebra'), notes('b', '_Ant_'), notes('c', '# Zebra')]
  const groups = groupEntries(entries, { elements: [size], users: [], decimalFormat: 1, texts })
  expect(groups.map(({ title, topLevelEntries }) => [title, topLevelEntries?.length])).toEqual([
    ['Ant', 1],
    ['Zebra', 2],
  ])
})
