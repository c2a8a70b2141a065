import { expect, test } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { orderListEntries } from './entry-order'

const title: ListElement = { id: 1, uuid: 'a-b', listId: 1, name: 'Title', elementcategory: 1, isPrimary: true }
const anEntry = (id: number, values: object) => ({ id, uuid: `e-${id}`, listId: 1, sortOrder: id, ...values }) as ListEntry

test('smoke', () => {
  const listEntries = [anEntry(1, {}), anEntry(2, { 'a-b_text': 'b' }), anEntry(3, { 'a-b_text': 'ä' }), anEntry(4, { 'a-b_text': 'A' })]
  const ids = (direction: 'asc' | 'desc') => orderListEntries({ listEntries, listElements: [title], orderBy: { elementId: 1, direction } }).map(({ id }) => id)
  expect(ids('asc')).toEqual([4, 3, 2, 1])
  expect(ids('desc')).toEqual([2, 3, 4, 1])
})
