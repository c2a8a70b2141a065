/** Whoever presses a part of a chart gets exactly the entries that it counted. */
import { range } from 'es-toolkit'
import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { GroupKey } from '#contract/entry-groups'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { compileFilter } from '#shared/filters/filter-entries'
import { groupEntries } from '#shared/queries/entry-groups'
import type { ReadableList } from '#shared/queries/readable-list'
import { keepEntries } from '#shared/sorting/kept-entries'
import { makeRandom } from '#shared/utils/random'
import { axesOfList } from './axes'
import { groupingsFor, makeChartData } from './chart-data'

const category = (id: number, resourceRole?: string) => ({
  id,
  uuid: `${id}`,
  name: `Stage ${id}`,
  colorHex: '#43bfff',
  ...(resourceRole && { resourceRole: resourceRole as never }),
})
const elements = [
  aField('Categories', 'stage', {
    resourceRole: 'stage',
    elementData: { predefinedCategories: [category(2, 'todo'), category(1), category(3, 'done')] },
  }),
  aField('Categories', 'tags', { elementData: { predefinedCategories: [category(4), category(5)], multiple: true } }),
  aField('Persons', 'people'),
  aField('Date', 'due', { resourceRole: 'dueDate' }),
  aField('Number', 'hours'),
]
const currentUser = { id: 7, timezone: 'America/New_York', settings: {} }
const names = {
  listsById: () => ({}),
  nameOfList: ({ name }: { name: string }) => name,
  organizationOf: () => null,
  organizationName: () => undefined,
  findPerson: (id: number) => ({ name: `Person ${id}` }),
  isDark: () => false,
}

test.each(range(5))('seed %i', seed => {
  const { below, pick, next } = makeRandom(seed)
  const dayFromNow = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString().slice(0, 10)
  const some = (ids: readonly number[]) => ids.filter(() => next() < 0.4)
  const entries = range(150).map(index => {
    const day = below(9) - 4
    const date = pick([null, dayFromNow(day), `${dayFromNow(day)}T${pick(['01', '23'])}:30:00.000Z`])
    const end = date && next() < 0.4 ? date.replace(dayFromNow(day), dayFromNow(day + 1 + below(4))) : null
    const values = {
      stage_categories: some([1, 2, 3]),
      tags_categories: some([4, 5]),
      people_persons: some([7, 8, 9]),
      due_date: date,
      due_endDate: end,
      due_hasTime: Boolean(date?.includes('T')),
      hours_number: below(9),
    }
    return anEntry(`${index}`, values as Partial<ListEntry>)
  })
  const list = aList()
  const readable: ReadableList = {
    listId: 1,
    elements,
    currentUser,
    getUserTagAssignments: () => [],
    values: () => entries,
    keep: (_, choose) => keepEntries(entries, choose().order, choose().isWanted),
  }
  const listElementsByUuid = Object.fromEntries(elements.map(element => [element.uuid, element]))
  const axes = axesOfList(names, list, elements)
  expect(axes.map(({ key }) => key)).toEqual(['stage', 'tags', 'people', 'taskStatus'])

  for (const pair of axes.flatMap(first => axes.map(second => [first, second] as const))) {
    const groups = groupEntries(readable, groupingsFor(pair, list, elements) ?? {}, Date.now())
    const question = { axes: pair, lists: [list], fields: { 1: elements }, groups: { 1: groups } }
    const data = makeChartData({ ...question, measure: 'count' })
    expect(data?.parts.length).toBeGreaterThan(1)
    // Stages stand in the order that they have in their list.
    if (pair[0]?.key === 'stage') expect(data?.parts.map(({ value }) => value)).toEqual([2, 1, 3, null])
    data?.layers.forEach((layer, row) => {
      data.parts.forEach((part, column) => {
        const values: GroupKey[] = [part.value, layer.value]
        const terms = pair.flatMap((axis, level) => axis.terms(values[level] ?? null))
        const isMeant = compileFilter({ AND: { TERMS: terms } }, { listElementsByUuid, currentUser })
        // An entry with one value can't be in two groups of the same field.
        const counted = data.amounts[row]?.[column]
        expect(counted, `${part.label}, ${layer.label}`).toBe(entries.filter(isMeant).length)
      })
    })
  }
})
