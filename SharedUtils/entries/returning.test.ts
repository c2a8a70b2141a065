import { expect, test } from 'vitest'
import type { EntryValues } from '#contract/entries'
import { moveEntriesToList } from './copy'
import { aField, aList, anEntry, openData, taskFields } from './testing'
import { updateEntry } from './update'

const labels = (listId: number, uuid: string, names: readonly string[]) =>
  aField('Categories', uuid, {
    listId,
    elementData: { predefinedCategories: names.map((name, index) => ({ id: listId * 10 + index, name })) as never },
  })

test.each<[string, EntryValues, boolean, EntryValues]>([
  ['as it was', {}, true, { kind_categories: [11], budget_number: 800 }],
  ['with what was changed there', { name_text: 'Bags' }, true, { title_text: 'Bags', kind_categories: [11] }],
  ['with the labels that were chosen there', { sort_categories: [20] }, true, { kind_categories: [10] }],
  ['without what is hidden from whoever moves it', {}, false, { kind_categories: [], budget_number: null }],
])('an entry that is moved and comes back is there %s', (_case, changed, sees, expected) => {
  const data = openData({
    lists: [aList(), aList({ id: 2 })],
    elements: [
      ...taskFields,
      labels(1, 'kind', ['Print', 'Photo']),
      aField('Number', 'budget'),
      aField('Textfield', 'name', { listId: 2, isPrimary: true }),
      labels(2, 'sort', ['Print']),
    ],
    entries: [anEntry('label', { title_text: 'Label', kind_categories: [11], budget_number: 800 })],
  })
  const there = { title: 'name', kind: 'sort' }
  const move = { deprecateSourceEntries: true, sees: () => sees }
  const [away] = moveEntriesToList(data, {
    ...move,
    listId: 1,
    targetListId: 2,
    listEntryUuids: ['label'],
    suggestionsMap: there,
  })
  const uuid = away?.uuid as string
  updateEntry(data, { listId: 2, uuid, values: changed })
  const [back] = moveEntriesToList(data, {
    ...move,
    listId: 2,
    targetListId: 1,
    listEntryUuids: [uuid],
    suggestionsMap: { name: 'title', sort: 'kind' },
  })
  expect(back).toMatchObject({ title_text: 'Label', ...expected })
})
