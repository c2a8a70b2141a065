import { expect, test } from 'vitest'
import type { ListElement } from '#contract/lists'
import { moveElement } from '#shared/views/order'
import { findAnchorId } from './move-field'

const elements = ['Title', 'Due', 'Budget', 'Notes', 'Client', 'Shop'].map(
  (uuid, id): ListElement => ({ uuid, id, name: uuid, listId: 1, elementcategory: 1, sortOrder: id }),
)

test.each([
  ['to the top', 'Client', 0, 'Title Due Client Budget Notes Shop'],
  ['to the end', 'Budget', 2, 'Title Due Notes Client Shop Budget'],
  ['between two', 'Shop', 1, 'Title Due Budget Shop Notes Client'],
])('a field that is dragged %s leaves those alone that stand elsewhere', (_where, name, targetIndex, expected) => {
  const item = elements.find(({ uuid }) => uuid === name) as ListElement
  const shown = elements.filter(({ uuid }) => ['Budget', 'Client', 'Shop'].includes(uuid) && uuid !== name)
  const target = shown.toSpliced(targetIndex, 0, item)
  const beforeAnchorId = findAnchorId(elements, { item, target, targetIndex })
  const moved = moveElement(elements, { toSortId: item.id, beforeAnchorId })
  expect(moved.map(({ uuid }) => uuid).join(' ')).toBe(expected)
})
