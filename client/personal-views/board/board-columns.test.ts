import { beforeAll, expect, test } from 'vitest'
import { setTexts } from '#client/core'
import type { CategoryOfList } from '#contract/global-entries'
import type { ListElement } from '#contract/lists'
import { aField, anEntry } from '#shared/entries/testing'
import { gatherStages, makeVirtualElements, type VirtualElement } from '../virtual/virtual-elements'
import { keysOfEntry, makeColumns, makeSections, noValueKey, orderBetween, valueForKey } from './board-columns'

beforeAll(() => setTexts({}))

const ofList = (listId: number, names: readonly string[]) =>
  names.map(
    (name, index): CategoryOfList => ({
      id: listId * 10 + index,
      uuid: `${listId} ${name}`,
      name,
      listId,
      colorHex: '#0091ff',
      sortOrder: index,
    }),
  )
const first = ofList(1, ['Sketch', 'Review'])
const second = ofList(2, ['Review'])
const fieldsOf = (predefinedCategories: readonly CategoryOfList[]): readonly ListElement[] => [
  aField('Categories', 'stage', { id: 7, resourceRole: 'stage', elementData: { predefinedCategories } as never }),
]

test('a card gets the stage of its own list, and none that this list lacks', () => {
  const elements = makeVirtualElements({
    stages: gatherStages([...first, ...second]),
    tags: [],
    supportsTaskLists: true,
    supportsProjects: false,
  })
  const stage = elements.find(({ resourceRole }) => resourceRole === 'stage') as VirtualElement
  const keysFor = (...ids: number[]) => makeColumns(stage, { users: [], listIds: new Set(ids) }).map(({ key }) => key)
  expect([keysFor(1, 2), keysFor(2)]).toEqual([
    [noValueKey, 'name:Sketch', 'name:Review'],
    [noValueKey, 'name:Review'],
  ])
  const drop = (key: string) => [first, second].map(categories => valueForKey(key, stage, fieldsOf(categories)))
  expect(drop('name:Review').map(value => value?.values)).toEqual([[11], [20]])
  expect(drop('name:Sketch')).toEqual([{ elementId: 7, values: [10] }, null])
  expect(drop(noValueKey).map(value => value?.values)).toEqual([[], []])
  const entry = anEntry('Logo', { stage_categories: [20] } as object)
  expect(keysOfEntry(entry, stage, fieldsOf(second))).toEqual(['name:Review'])
})

test('each card stands below the name of its person, also of one who has left, and those without one come first', () => {
  const elements = makeVirtualElements({ stages: [], tags: [], supportsTaskLists: true, supportsProjects: false })
  const people = elements.find(({ resourceRole }) => resourceRole === 'assignments') as VirtualElement
  const task = (title: string, id?: number, displayname?: string) =>
    anEntry(title, id ? ({ people_persons: [id], people_persons_sort: [{ id, displayname }] } as object) : {})
  const entries = [
    task('Logo', 2, 'Bob'),
    task('Box', 9, 'Eve'),
    task('Bill', 1, 'Ann'),
    task('Of a list without people'),
  ]
  const sections = makeSections(entries, people, {
    columns: makeColumns(people, {
      users: [1, 2].map(id => ({ id, fullname: `User ${id}` }) as never),
      listIds: new Set(),
    }),
    fieldsOf: ({ uuid }) =>
      uuid.startsWith('Of') ? [] : [aField('Persons', 'people', { id: 8, resourceRole: 'assignments' })],
  })
  expect(sections.map(({ title, entries }) => [title, ...entries.map(({ uuid }) => uuid)])).toEqual([
    ['USER_KANBAN_VIEW.UNASSIGNED', 'Of a list without people'],
    ['Eve', 'Box'],
    ['User 1', 'Bill'],
    ['User 2', 'Logo'],
  ])
})

test('a card comes to lie between its new neighbours', () => {
  const above = anEntry('Above', { sortOrder: 4 })
  const below = anEntry('Below', { sortOrder: 5 })
  expect(orderBetween(above, below)).toBe(4.5)
  expect(orderBetween(above, undefined)).toBeGreaterThan(4)
  expect(orderBetween(undefined, below)).toBeLessThan(5)
})
