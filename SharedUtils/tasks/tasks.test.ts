/*
 * Checks how task data is found in the fields of a list, and what is then read from entries with
 * its help. One set of task data, built by `getTaskData` itself from the fixtures, serves the
 * tests of being done and of progress. Entries are made with the key it returned, so these tests
 * follow the real naming of stored values. The last test covers which fields qualify as a stage
 * field at all.
 */
import { describe, expect, test } from 'vitest'
import type { ListElement } from '#contract/lists'
import { isEntryValueReadOnlyForElement } from '../elements/elements'
import {
  getPossibleTaskElements,
  getTaskData,
  getTaskProgress,
  isDone,
  isDoneAmong,
  isDoneFirst,
  type TaskData,
} from './tasks'

const category = (id: number, resourceRole?: 'todo' | 'done') => ({
  id,
  uuid: `c${id}`,
  name: '',
  colorHex: '',
  resourceRole,
})
const anElement = (element: Partial<ListElement>): ListElement => ({
  id: 1,
  uuid: 'f-1',
  listId: 1,
  name: '',
  elementcategory: 1,
  ...element,
})
const categories = anElement({
  elementcategory: 6,
  elementData: { predefinedCategories: [category(1, 'todo'), category(2), category(3, 'done')] },
})
/**
 * Same kind and categories as the field above, which stands before it in the list: only the role
 * can make the search pick this one.
 */
const stage: ListElement = { ...categories, uuid: 'f-2', resourceRole: 'stage' }
const dependencies = anElement({ uuid: 'f-3', elementcategory: 19 })

/**
 * The cast drops the null that stands for a list without tasks; the rows below already read the
 * key while tests are being collected.
 */
const taskData = getTaskData({
  list: { resourceType: 'project' },
  listElements: [categories, stage, dependencies],
}) as TaskData
const inStages = (...ids: number[]) => ({ [taskData.listElementKey]: ids })

test('only lists of tasks that have a stage field have task data', () => {
  expect(taskData).toMatchObject({
    listElement: stage,
    listElementKey: 'f-2_categories',
    todo: { id: 1 },
    done: { id: 3 },
    dependencyElement: dependencies,
  })
  // Here the field would do but the kind of list does not; in the next line it is the other way
  // round, as no field has the stage role.
  expect(getTaskData({ list: { resourceType: 'database' }, listElements: [stage] })).toBeNull()
  expect(getTaskData({ list: { resourceType: 'taskList' }, listElements: [categories] })).toBeNull()
})

// `[3, 2]` fails only `isDone`, which wants exactly one stage. `[2, 3]` fails `isDoneFirst` as
// well, which looks at the first stage alone.
test.each([
  ['in no stage', {}, [false, false, false]],
  ['done', inStages(3), [true, true, true]],
  ['done and something else', inStages(3, 2), [false, true, true]],
  ['something else and done', inStages(2, 3), [false, false, true]],
])('a task %s', (_case, entry, answers) =>
  expect([isDone, isDoneFirst, isDoneAmong].map(test => test(entry, taskData))).toEqual(answers),
)

describe('progress', () => {
  // One of eight is 12.5 percent, which `Math.round` lifts to 13.
  const eight = [inStages(3), ...Array.from({ length: 7 }, () => inStages(1))]
  test.each([
    ['rounds halves up', taskData, eight, { all: 8, done: 1, percentage: 13 }],
    ['of nothing', taskData, [], { all: 0, done: 0, percentage: 0 }],
    ['of a list without tasks', null, eight, { all: 0, done: 0, percentage: 0 }],
    ['without a done category', { ...taskData, done: undefined }, eight, { all: 8, done: 0, percentage: 0 }],
  ])('%s', (_case, taskData, listEntries, progress) =>
    expect(getTaskProgress({ taskData, listEntries })).toEqual(progress),
  )
})

test('a field that people cannot set, or that has no choice, is no stage field', () => {
  // Has the right kind and three categories, so nothing but the read-only check can drop it.
  const computed: ListElement = { ...categories, formulaData: { expression: { type: 'categories-element-value' } } }
  // One category is below the minimum of two.
  const single: ListElement = { ...categories, elementData: { predefinedCategories: [category(1)] } }
  expect(getPossibleTaskElements({ listElements: [computed, single, dependencies, categories] })).toEqual([categories])
  // The formula data is empty each time, so the answers differ by kind alone: its mere presence
  // does not make 1 and 17 read-only.
  const isReadOnly = ([1, 7, 8, 13, 17] as const).map(elementcategory =>
    isEntryValueReadOnlyForElement({ elementcategory, formulaData: {} }),
  )
  expect(isReadOnly).toEqual([false, true, true, true, false])
})
