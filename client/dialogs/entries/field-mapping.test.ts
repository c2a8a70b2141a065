import { expect, test } from 'vitest'
import type { List, ListElement } from '#contract/lists'
import { findDoubledFields, findDoubtfulFields, isObvious, proposeTarget } from './field-mapping'

const field = (uuid: string, created_at = '2031-01-01') => ({ uuid, created_at }) as ListElement
const list = (uuid: string, resourceType: string, workspaceId: number) => ({ uuid, resourceType, workspaceId }) as List

test('a field is doubtful when it came after the mapping was saved, or its target is gone', () => {
  const suggestions = {
    suggestionsMap: { title: 'a', late: 'b', lost: 'gone', left: null },
    suggestionsMap_updated_at: '2031-02-01',
    sourceListElements: [field('title'), field('late', '2031-03-01'), field('lost'), field('left')],
    targetListElements: [field('a'), field('b')],
  }
  expect([...findDoubtfulFields(suggestions)]).toEqual(['late', 'lost'])
})

test('values of two fields can’t go to one, but any number can stay behind', () => {
  expect([...findDoubledFields({ a: 'x', b: 'x', c: 'y', d: null, e: null })]).toEqual(['a', 'b'])
})

test.each([
  ['each goes to its like, by role or by name', { when: 'due', note: 'other' }, true],
  ['one stays behind', { when: 'due', note: null }, false],
  ['one goes to any of its type', { when: 'due', note: 'price' }, false],
])('nobody has to look at fields where %s', (_case, map, expected) => {
  const named = (uuid: string, name: string, resourceRole?: string) => ({ uuid, name, resourceRole }) as ListElement
  const sources = [named('when', 'Due', 'dueDate'), named('note', 'Note')]
  const targets = [named('due', 'Deadline', 'dueDate'), named('other', 'note'), named('price', 'Price')]
  expect(isObvious(map, sources, targets)).toBe(expected)
})

test.each([
  ['the same kind goes before the same workspace', [list('near', 'list', 1), list('alike', 'taskList', 2)], 'alike'],
  ['tasks go to tasks', [list('near', 'database', 1), list('alike', 'project', 2)], 'alike'],
  ['both together win', [list('alike', 'taskList', 2), list('both', 'taskList', 1)], 'both'],
  ['the list itself is no target', [], undefined],
])('%s', (_case, others, expected) => {
  const source = list('source', 'taskList', 1)
  expect(proposeTarget(source, [source, ...others])?.uuid).toBe(expected)
})
