/*
 * Runs plans on checklists that may differ from those the user saw. Both states are written as
 * short strings, which `list` parses and `write` turns back, so each case compares plain text.
 */
import { expect, test } from 'vitest'
import type { Checklist } from '#contract/entries'
import { moveItem, removeItem, renameItem, type SeenItem, tickItem } from './plan'

/** "a b*": two items, the second one ticked. */
const list = (uuid: string, items: string): Checklist => ({
  uuid,
  name: uuid,
  items: items
    .split(' ')
    .filter(Boolean)
    .map(item => ({ text: item.replace('*', ''), checked: item.endsWith('*') })),
})
const write = (checklists: readonly Checklist[]) =>
  checklists.map(({ items }) => items.map(({ text, checked }) => text + (checked ? '*' : '')).join(' ')).join(' | ')
/**
 * The index is the place in "a b c" or "x", not in the middle column.
 */
const saw = (text: string, index: number, checklistUuid = 'one'): SeenItem => ({ checklistUuid, index, text })

// The change was made while "a b c" and "x" stood there. What others did meanwhile is in the middle column.
test.each([
  ['a tick finds its item in another place', 'c a b | x', tickItem(saw('b', 1), true), 'c a b* | x'],
  ['a tick leaves a colleague’s tick', 'a* b c | x', tickItem(saw('b', 1), true), 'a* b* c | x'],
  ['what is gone stays gone', 'a c | x', renameItem(saw('b', 1), 'new'), 'a c | x'],
  ['of two that read alike the pressed one goes', 'a a c | x', removeItem(saw('a', 1)), 'a c | x'],
  ['down within its list', 'a b c | x', moveItem(saw('a', 0), 'one', { text: 'b', index: 1 }), 'b a c | x'],
  ['up to the top', 'a b c | x', moveItem(saw('c', 2), 'one', undefined), 'c a b | x'],
  ['into another list', 'a b* c | x', moveItem(saw('b', 1), 'two', { text: 'x', index: 0 }), 'a c | x b*'],
])('%s', (_case, now, change, after) => {
  // "down within its list" in steps: a leaves place 0, b moves from 1 to 0, and a goes in at 1,
  // giving "b a c".
  const [one = '', two = ''] = now.split(' | ')
  // Both lists are compared, so a change that reaches the wrong one fails too.
  expect(write(change([list('one', one), list('two', two)]))).toBe(after)
})
