import { expect, test } from 'vitest'
import { aField } from '#shared/entries/testing'
import { arrangeTracks, trackOf } from './board/combinations'
import { chooseAxis, type KanbanSettings, readOrder, repairSettings } from './settings'

const fields = [
  aField('Textfield', 'title', { isPrimary: true, shortId: 't' }),
  aField('Categories', 'stage', { shortId: 's', id: 2 }),
  aField('Persons', 'owner', { shortId: 'o', id: 3 }),
]
const repaired = { sortByX: 's', sortByY: null, orderBy: null, aggregateBy: 'COUNT' }

test.each<[string, KanbanSettings, KanbanSettings | undefined]>([
  ['fit', { sortByX: 'o', sortByY: 's', orderBy: [{ elementShortId: 't', direction: 'DESC' }] }, undefined],
  ['name a deleted column field', { sortByX: 'gone' }, repaired],
  ['have sections by a text', { sortByX: 'o', sortByY: 't' }, repaired],
  ['have sections by the column field', { sortByX: 's', sortByY: 's' }, repaired],
  ['sort by a deleted field', { sortByX: 's', orderBy: [{ elementShortId: 'gone', direction: 'ASC' }] }, repaired],
  ['sum a deleted field', { sortByX: 's', aggregateBy: 'gone' }, undefined],
])('settings that %s', (_case, settings, expected) => {
  expect(repairSettings(settings, fields)).toEqual(expected)
})

test('what people choose keeps the two fields apart, and the order is that of the store', () => {
  const settings = { sortByX: 's', sortByY: 'o' }
  expect(chooseAxis(settings, 'x', 'o')).toEqual({ sortByX: 'o', sortByY: null })
  expect(chooseAxis(settings, 'y', 's')).toBeUndefined()
  expect(readOrder({ orderBy: [{ elementShortId: 's', direction: 'DESC' }] }, fields)).toEqual([
    { elementId: 2, direction: 'desc' },
  ])
})

test('columns keep their order while categories come and go; filled ones never go', () => {
  const element = (...ids: number[]) =>
    aField('Categories', 'stage', {
      elementData: { predefinedCategories: ids.map(id => ({ id, uuid: `${id}`, name: `${id}`, colorHex: '#000000' })) },
    })
  const arrange = (ids: number[], filled: number[][]) =>
    arrangeTracks({ arranged: [[3], [1, 2], [1]].map(trackOf), element: element(...ids), filled: filled.map(trackOf) })
      .map(({ key }) => key)
      .join(' ')
  expect(arrange([1, 3, 4], [])).toBe('3 1-2 1 4')
  expect(arrange([1], [[3], [], [4, 1]])).toBe('none 3 1-2 1 1-4')
  expect(arrange([1], [])).toBe('1-2 1')
})
