import 'temporal-polyfill/global'
import { RRuleTemporal } from 'rrule-temporal'
import { expect, test, vi } from 'vitest'
import type { Access } from '#contract/accesses'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement, Workspace } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '../elements/element-categories'
import { createRecurrenceRuleUtils } from '../recurrence/occurrences'
import type { RecurrenceRule } from '../recurrence/rule'
import { keepEntries } from '../sorting/kept-entries'
import { getTaskData } from '../tasks/tasks'
import { userViewModi } from '../views/view-types'
import { countValues, describeNotebook } from './app-figures'
import {
  findOccurrences,
  findRepeating,
  type OpenCalendarSource,
  openCalendarSources,
  readCalendarDays,
} from './calendar'
import { groupEntries } from './entry-groups'
import { searchLists } from './global-search'
import { readKanban } from './kanban'
import { readListView } from './pages'
import type { ReadableList } from './readable-list'
import { openSources } from './sources'
import { aggregateTable } from './table-aggregations'
import { countProjects, countTodos } from './task-figures'

const todo = 11
const doing = 12
const done = 13
const dropped = 14
const predefinedCategories = [
  { id: doing },
  { id: todo, resourceRole: 'todo' },
  { id: done, resourceRole: 'done' },
  { id: dropped, deprecated_at: '2030' },
]
/** By their roles, which are their uuids too. */
const types = {
  title: 'Textfield',
  stage: 'Categories',
  assignments: 'Persons',
  workload: 'Number',
  dueDate: 'Date',
  ok: 'Checkbox',
  subpages: 'Subentries',
  candidatePreferredLocation: 'Textfield',
} satisfies Record<string, FieldTypeName>
const idOf = (role: keyof typeof types) => Object.keys(types).indexOf(role) + 1
const elements = Object.entries(types).map(([uuid, type], index) => ({
  id: index + 1,
  uuid,
  resourceRole: uuid,
  isPrimary: index === 0,
  elementcategory: elementcategoriesByName[type].id,
  elementData: uuid === 'stage' ? { predefinedCategories } : {},
})) as ListElement[]

/** Entries by their titles. The reader is person 7 in New York, and has tagged the first. */
function aList(given: Record<string, object>, listId = 1): ReadableList {
  const entries = Object.entries(given).map(
    ([title, values], index) =>
      ({
        id: index + 1,
        uuid: title,
        listId,
        sortOrder: index,
        displayString: title,
        title_text: title,
        ...values,
      }) as ListEntry,
  )
  return {
    listId,
    elements,
    currentUser: { id: 7, timezone: 'America/New_York', settings: {} },
    getUserTagAssignments: () => [{ listId, listEntryId: 1, tagIds: [1] }],
    values: () => entries,
    keep: (_key, choose) => keepEntries(entries, choose().order, choose().isWanted),
  }
}
const titlesOf = (entries: readonly ListEntry[]) => entries.map(({ uuid }) => uuid).join(' ')
const isOk = { AND: { TERMS: [{ elementId: idOf('ok'), checked: 'selected' }] } }
const archived = { deprecated_at: '2031-01-01T00:00:00.000Z' }

const board = aList({
  a: { stage_categories: [todo, doing], assignments_persons: [7, 3], workload_number: 2 },
  b: { stage_categories: [done], assignments_persons: [7], workload_number: 4, ok_checked: true },
  c: { ok_checked: true },
  d: { stage_categories: [todo], sortOrder: 9, ok_checked: false },
  e: { stage_categories: [todo], assignments_persons: [7] },
  f: { stage_categories: [doing], workload_number: 100, ...archived },
})
function readBoard(question: object, saved: number[][] = []) {
  const getAccesses = () =>
    [[{ id: 2, userId: 9 }, { id: 1, userId: 7 }, { id: 3 }], [{ id: 0, userId: 5 }]] as Access[][]
  const categorySortOrders = [{ listId: 1, elementId: idOf('stage'), sortedCategoryIds: saved }]
  return readKanban(board, { elementIdX: idOf('stage'), ...question }, { categorySortOrders, getAccesses })
}

test.each([
  [
    'no value, the live categories, then combinations',
    {},
    [],
    [[], [doing], [todo], [done], [todo, doing]],
    'e d b a c',
  ],
  [
    'a saved order, and what it does not know',
    { limitPerCategory: 1 },
    [[doing, todo], [done], [], [doing]],
    [[todo, doing], [todo], [done], [], [doing]],
    'e b a c',
  ],
  [
    'members of the list, then of the workspace',
    { elementIdX: idOf('assignments'), skipPerCategory: 1 },
    [],
    [[], [7], [9], [5], [3, 7]],
    'e d',
  ],
  ['a filter takes no column away', { filter: isOk }, [], [[], [doing], [todo], [done], [todo, doing]], 'b c'],
])('a board: %s', (_case, question, saved, columns, titles) => {
  const { kanbanSortedCategoryIdsX, kanbanData } = readBoard(question, saved)
  expect([kanbanSortedCategoryIdsX, titlesOf(kanbanData)]).toEqual([columns, titles])
})

test('a board with sections counts and sums each cell, column and section, and pages each cell', () => {
  const aggregateParams = { elementId: idOf('workload'), aggregateModus: 0 }
  const { kanbanCountData, kanbanAggregationData, kanbanSortedCategoryIdsY } = readBoard({
    elementIdY: idOf('assignments'),
    filter: isOk,
    aggregateParams,
  })
  expect(kanbanCountData).toMatchObject({
    total: 5,
    filteredTotal: 2,
    totalPerCell: { length: 5 },
    totalPerColumn: { length: 4 },
  })
  expect(kanbanCountData.totalPerCell).toContainEqual({
    stage_categories: [todo],
    assignments_persons: [],
    total: 1,
    filteredTotal: 0,
  })
  expect(kanbanCountData.totalPerSection).toContainEqual({ assignments_persons: [7], total: 2, filteredTotal: 1 })
  expect(kanbanAggregationData.aggregationsPerColumn).toContainEqual({
    stage_categories: [todo, doing],
    aggregation: 2,
    filteredAggregation: 0,
  })
  expect(kanbanSortedCategoryIdsY).toEqual([[], [7], [9], [5], [3, 7]])
  expect(titlesOf(readBoard({ elementIdY: idOf('assignments'), limitPerCategory: 1 }).kanbanData)).toBe('e b a d c')
})

test('what makes no board is refused, and what makes no sum leaves the board without', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(() => readBoard({ elementIdX: 99 })).toThrow(expect.objectContaining({ key: 'NOT_FOUND' }))
  expect(() => readBoard({ elementIdX: idOf('title') })).toThrow(expect.objectContaining({ key: 'BAD_REQUEST' }))
  const withoutSums = readBoard({ aggregateParams: { elementId: idOf('title'), aggregateModus: 0 } })
  expect(withoutSums).toMatchObject({
    kanbanCountData: { total: 5 },
    kanbanAggregationData: { aggregationsPerColumn: [] },
  })
})

test('a list of tasks shows the done ones last, and counts both kinds', () => {
  const taskData = getTaskData({ list: { resourceType: 'taskList' }, listElements: elements })
  const { listEntries, countDataPerGroup } = readListView(board, { filter: isOk, taskData })
  expect(titlesOf(listEntries)).toBe('c b')
  expect(countDataPerGroup).toEqual({ todo: { total: 4, filteredTotal: 1 }, done: { total: 1, filteredTotal: 1 } })
})

test.each([
  ['workload_number_agg', {}, [6, 4, 66.67]],
  ['workload_number_agg', { aggregate: { workload: 'avg' } }, [1.2, 2, 166.67]],
  ['workload_number_agg', { aggregate: { workload: 'min' }, excludeListEntryUUIDs: ['a', 'b'] }, [null, null, 100]],
  [
    'workload_number_agg',
    { aggregate: { workload: 'max' }, allowDeprecated: true, onlyDeprecated: true },
    [100, null, 0],
  ],
  ['workload_number_agg', { aggregate: { workload: null } }, [undefined, undefined, undefined]],
  ['assignments_agg', {}, [3, 1, 33.33]],
  ['ok_agg', { aggregate: { ok: 'empty' } }, [3, 0, 0]],
])('under a table, %s of %j', (key, question, figures) => {
  const { aggregateBefore, aggregateAfter, aggregatePercent } = aggregateTable(board, { filter: isOk, ...question })
  expect([aggregateBefore[key], aggregateAfter[key], aggregatePercent[key]]).toEqual(figures)
})

const cars = [
  aList({
    'red-van': { stage_categories_sort: [{ name: 'Car' }], workload_number: 3 },
    red: { workload_number: 1 },
    'old-red': archived,
  }),
  aList(
    {
      'red-car': { workload_number: 2, ok_checked: true },
      bike: { checklists: [{ items: [{ text: 'Red' }] }], workload_number: 4 },
    },
    2,
  ),
]
const byWorkload = { elementId: idOf('workload'), direction: 'desc' } as const

test.each([
  ['one order over all', [1, 2].map(listId => ({ listId, orderBy: byWorkload })), null, [4, 'red-van red-car']],
  ['every word somewhere, the best first', [{ listId: 1 }, { listId: 2 }], 'RED car', [2, 'red-van']],
  [
    'the later source of a list holds',
    [{ listId: 1 }, { listId: 2 }, { listId: 2, filter: isOk }],
    null,
    [3, 'red-car red'],
  ],
])('several lists, from the second entry on: %s', (_case, sources, query, found) => {
  const { filteredTotal, listEntries } = openSources(cars, sources, query).read({ skip: 1, limit: 2 })
  expect([filteredTotal, titlesOf(listEntries)]).toEqual(found)
})

test.each([
  [{}, 'red red-van red-car bike', false],
  [{ preferredListIds: [2], limit: 3 }, 'red red-car bike', true],
  [{ skip: 2, limit: 2 }, 'red-car bike', false],
  [{ searchInArchive: true }, 'old-red', false],
  [{ listIds: [1], excludeListEntryUUIDs: ['red'] }, 'red-van', false],
  [{ listIds: [] }, '', false],
  [{ query: '  ' }, '', false],
])('a search with %j', async (question, titles, thereAreMoreResults) => {
  const workspaces = [{ lists: [1, 2].map(id => ({ id, resourceType: 'database' })) }] as Workspace[]
  const open = async ({ id }: List) => cars.find(({ listId }) => listId === id)
  const found = await searchLists({ query: ' Red ', ...question }, { workspaces, appType: 'base', open })
  expect([titlesOf(found.listEntries), found.thereAreMoreResults]).toEqual([titles, thereAreMoreResults])
})

test('of equal answers a search puts first what begins with the typed letters', async () => {
  const people = aList({ Hannah: {}, 'Jo Anders': {}, Anna: {} })
  const workspaces = [{ lists: [{ id: 1, resourceType: 'database' }] }] as Workspace[]
  const found = await searchLists({ query: 'an' }, { workspaces, appType: 'base', open: async () => people })
  expect(titlesOf(found.listEntries).split(' ').at(-1)).toBe('Hannah')
})

/** The 10th to the 12th of March, where the reader lives. */
const span = { from: Date.parse('2031-03-10T04:00:00Z'), to: Date.parse('2031-03-13T03:59:59.999Z') }
const openCalendar = (list: ReadableList, filter?: object) =>
  openCalendarSources([list], [{ listId: 1, dateElementId: idOf('dueDate'), filter }])

test('a calendar counts an entry on each of its days, and pages each day', async () => {
  const list = aList({
    before: { dueDate_date: '2031-03-09' },
    long: { dueDate_date: '2031-03-01', dueDate_endDate: '2031-03-11', ok_checked: true },
    evening: { dueDate_date: '2031-03-12T02:00:00.000Z', dueDate_hasTime: true, ok_checked: true },
    lasting: { dueDate_date: '2031-03-11', dueDate_duration: '5 days', ok_checked: true },
    hidden: { dueDate_date: '2031-03-12' },
  })
  const { listEntries, ...totals } = await readCalendarDays(openCalendar(list, isOk), span, { limitPerDay: 1 })
  expect(titlesOf(listEntries)).toBe('long lasting')
  expect(totals).toEqual({
    listEntriesTotalPerDay: { '2031-03-10': 1, '2031-03-11': 3, '2031-03-12': 2 },
    listEntriesFilteredTotalPerDay: { '2031-03-10': 1, '2031-03-11': 3, '2031-03-12': 1 },
  })
})

test.each([
  ['one that is stored is left out, unless it is archived', {}, [9, 11]],
  ['an exception keeps its number', { exceptionDates: ['2031-03-10'] }, [11]],
  ['the last day counts', { until: '2031-03-10' }, [9]],
  ['tasks', { type: 'task' }, []],
  ['another field', { elementId: 99 }, []],
  ['an archived rule', archived, []],
])('occurrences: %s', (_case, values, sequences) => {
  const list = aList({
    stored: { occurrence: { ruleId: 5, sequence: 10 } },
    gone: { occurrence: { ruleId: 5, sequence: 11 }, ...archived },
  })
  const [source] = openCalendar(list) as [OpenCalendarSource]
  const daily = {
    id: 5,
    listId: 1,
    elementId: idOf('dueDate'),
    type: 'auto',
    frequency: 'daily',
    interval: 1,
    dateTimeStart: '2031-03-01T00:00:00Z',
  }
  const rules = findRepeating(
    source,
    [{ ...daily, timezone: 'UTC', template: { dueDate_date: '2031-03-01' }, ...values } as RecurrenceRule],
    span,
  )
  const utils = createRecurrenceRuleUtils({ RRuleTemporal })
  const occurrences = findOccurrences(source, {
    rules,
    span,
    utils,
    usersById: {},
    getEntryForIdentifiers: () => undefined,
  })
  expect(occurrences.map(({ occurrence }) => occurrence.sequence)).toEqual(sequences)
})

/** Late on the 10th in New York. */
const now = Date.parse('2031-03-11T02:00:00Z')
const record = { resourceType: 'taskList' }
const tasks = aList({
  late: { dueDate_date: '2031-03-09', stage_categories: [done, todo], assignments_persons: [7], workload_number: 1 },
  finished: { dueDate_date: '2031-03-09', stage_categories: [done], assignments_persons: [7], workload_number: 2 },
  finishedToday: { dueDate_date: '2031-03-10', stage_categories: [done], workload_number: 4 },
  inSixDays: { dueDate_date: '2031-03-16', workload_number: 8 },
  inSevenDays: { dueDate_date: '2031-03-17' },
  gone: archived,
})

test('tasks are counted for each list, and for each view of the lists that it draws from', () => {
  const { USER_ALL, USER_DONE, USER_AGENDA, USER_TODAY, USER_ASSIGNMENTS, USER_TAGS, USER_KANBAN, USER_FILES } =
    userViewModi
  const lists = [tasks, aList({ other: { dueDate_date: '2031-03-10' } }, 2)].map(list => ({ list, record }))
  const { byListId, byViewType } = countTodos(
    lists,
    new Map([
      [USER_AGENDA, new Set([1])],
      [USER_FILES, new Set()],
    ]),
    now,
  )
  const figures = [
    byListId[1],
    ...[USER_ALL, USER_DONE, USER_AGENDA, USER_TODAY, USER_ASSIGNMENTS, USER_TAGS, USER_KANBAN, USER_FILES].map(
      type => byViewType[type],
    ),
  ]
  expect(figures.map(bucket => Object.values(bucket ?? {}).join(' '))).toEqual([
    '5 3 1',
    '6 4 1',
    '2 0 0',
    '2 2 1',
    '2 2 1',
    '1 1 1',
    '2 2 1',
    '0 0 0',
    '',
  ])
})

test('projects sum up their workloads', () => {
  const lists = [
    { list: tasks, record },
    { list: aList({ note: {} }, 2), record: { resourceType: 'database' } },
  ]
  const { byListId, assignedToMe, ...all } = countProjects(lists, 16, now)
  const workloads = (total: number, totalWorkload: number, totalDone: number, totalWorkloadDone: number) => ({
    total,
    totalWorkload,
    totalDone,
    totalWorkloadDone,
  })
  expect(all).toEqual({ ...workloads(5, 31, 2, 6), today: workloads(2, 5, 1, 4), week: workloads(3, 13, 1, 4) })
  expect(assignedToMe).toEqual({ ...workloads(2, 3, 1, 2), today: workloads(1, 1, 0, 0), week: workloads(1, 1, 0, 0) })
  const perCategory = {
    totalPerCategory: { [todo]: 1, [done]: 3, '-1': 2 },
    totalWorkloadPerCategory: { [todo]: 1, [done]: 7, '-1': 24 },
  }
  expect(byListId).toEqual({ 1: { total: 5, totalWorkload: 31, ...perCategory } })
})

test('a notebook shows its top pages in outline order, and counts whatever is done among other things', () => {
  const notes = aList({
    second: { subpages_path: '02' },
    below: { subpages_path: '01.01', subpages_parents: ['first'] },
    first: { subpages_path: '01' },
  })
  expect(describeNotebook(notes, tasks)).toEqual({
    numberOfPages: 2,
    pagesPreview: 'first\nsecond',
    numberOfTasks: 5,
    numberOfDoneTasks: 3,
  })
})

test('texts are counted whatever they say', () => {
  const wants = (text: string | null) => ({ candidatePreferredLocation_text: text })
  const list = aList({
    a: wants('__proto__'),
    b: wants('__proto__'),
    c: wants(null),
    d: wants(''),
    e: { ...wants('Oslo'), ...archived },
  })
  const { perElement } = countValues(list, { resourceType: 'candidates' } as List)
  const counted = Object.values(perElement[idOf('candidatePreferredLocation')]?.perValue ?? {})
  expect(counted.map(({ name, count }) => `${name} ${count}`)).toEqual(['__proto__ 2', 'null 2'])
})

test('groups count each entry once in every group that it belongs to, and sum what it holds', () => {
  const now = Date.parse('2026-03-04T03:00Z') // The 3rd in New York
  const list = aList({
    late: { stage_categories: [todo], dueDate_date: '2026-03-01', workload_number: 2, assignments_persons: [7, 8] },
    long: {
      stage_categories: [doing],
      dueDate_date: '2026-03-02',
      dueDate_endDate: '2026-03-04',
      workload_number: 0.5,
    },
    done: { stage_categories: [done], dueDate_date: '2026-03-09', assignments_persons: [7] },
    both: { stage_categories: [doing, done] },
  })
  const by = (field: keyof typeof types) => ({ by: 'field', elementId: idOf(field) }) as const
  const status = { by: 'taskStatus', dateElementId: idOf('dueDate'), stageElementId: idOf('stage') } as const
  const read = (...groupBy: NonNullable<Parameters<typeof groupEntries>[1]['groupBy']>) =>
    groupEntries(list, { groupBy, sumOf: idOf('workload'), usually: 4 }, now).map(
      ({ keys, count, sum }) => `${keys.join('+')}: ${count}, ${sum}`,
    )
  expect(read()).toEqual([': 4, 10.5'])
  expect(read(by('assignments'), status)).toEqual([
    '7+overdue: 1, 2',
    '8+overdue: 1, 2',
    '+dueToday: 1, 0.5',
    '7+completed: 1, 4',
    '+unscheduled: 1, 4',
  ])
  expect(read({ ...by('assignments'), isShared: true })).toEqual(['7: 2, 5', '8: 1, 1', ': 2, 4.5'])
  expect(read({ by: 'day', elementId: idOf('dueDate'), from: '2026-03-03', to: '2026-03-09' })).toEqual([
    '2026-03-03: 1, 0.5',
    '2026-03-04: 1, 0.5',
    '2026-03-09: 1, 4',
  ])
  expect(read({ by: 'due', elementId: idOf('dueDate') })).toEqual(['overdue: 1, 2', 'week: 2, 4.5', ': 1, 4'])
  // Days of days of days would fill the memory.
  const days = { by: 'day', elementId: idOf('dueDate'), from: '2026-01-01', to: '2028-01-01' } as const
  const years = aList({ years: { dueDate_date: '2026-01-01', dueDate_endDate: '2027-12-31' } })
  expect(() => groupEntries(years, { groupBy: [days, days, days] }, now)).toThrow('too many groups')
  // Neither a text nor a field that the reader does not see tells entries apart.
  expect(read(by('title'))).toEqual([])
  expect(read({ by: 'field', elementId: 99 })).toEqual([])
})
