/*
 * Checks how entries are sorted into titled groups and how those groups become the rows of a
 * table. Plain values pass through small builders into real fields and entries, then through
 * groupEntries and, for rows, on into buildTableRows. The results are boiled down to short
 * strings, so that a case reads as a list of what somebody would see. Nothing is mocked, and the
 * row cases also check on the way that places, keys and heights agree.
 */
import { describe, expect, test } from 'vitest'
import type { EntryValueTypes, ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { elementcategoriesByName, type FieldTypeName } from '#shared/elements/element-categories'
import { buildFilterForGroup, findGroup, type GroupingContext, getAllGroupKeys, groupEntries } from './groups'
import { type BodyRows, buildTableRows, indentOf, type TableViewRow } from './rows'

/**
 * The id is the character code of the first letter, so "s" gets 115 and "t" 116. Fields used
 * together need different first letters, since groups find their field by id.
 */
const field = (uuid: string, type: FieldTypeName, elementData?: ListElement['elementData']): ListElement => ({
  id: uuid.charCodeAt(0),
  uuid,
  name: uuid,
  listId: 1,
  elementcategory: elementcategoriesByName[type].id,
  elementData,
})
/**
 * Flattens values into keys of field and type: { s: { categories: [1] } } becomes s_categories:
 * [1].
 */
const entry = (uuid: string, values: Record<string, Partial<EntryValueTypes>> = {}): ListEntry =>
  Object.assign(
    { uuid, listId: 1, sortOrder: 0 },
    ...Object.entries(values).map(([element, keys]) =>
      Object.fromEntries(Object.entries(keys).map(([key, value]) => [`${element}_${key}`, value])),
    ),
  )
/**
 * Ids count from 1, so Idea is 1, Doing 2 and Done 3 wherever the cases below give numbers.
 */
const categories = ['Idea', 'Doing', 'Done'].map((name, index) => ({ id: index + 1, uuid: name, name, colorHex: '' }))
const stage = field('s', 'Categories', { predefinedCategories: categories })
const text = field('t', 'Textfield')

const grouping = (...elements: ListElement[]): GroupingContext => ({
  elements,
  users: [
    { id: 1, displayname: 'Mara' },
    { id: 2, displayname: 'Elif' },
  ],
  decimalFormat: 1,
  texts: { noValue: ({ name }) => `no ${name}`, untitled: () => 'Untitled', noAccess: () => 'No access' },
})
/**
 * Entries are named by their position, so "f: e0,e4" says that the first and the fifth value share
 * a group.
 */
const titles = (element: ListElement, ...values: Partial<EntryValueTypes>[]) =>
  groupEntries(
    values.map((value, index) => entry(`e${index}`, { [element.uuid]: value })),
    grouping(element),
  ).map(({ title, topLevelEntries }) => `${title}: ${topLevelEntries?.map(({ uuid }) => uuid)}`)

// Order within a value doesn't matter: [3, 1] and [1, 3] meet in one group. Person 9 is not among
// the users and gets the title for no value, yet stays apart from the entry that has none, which
// comes last.
describe('groups', () => {
  test.each<[string, ListElement, Partial<EntryValueTypes>[], string[]]>([
    [
      'texts, as readers know their letters, none last',
      text,
      [{ text: 'f' }, {}, { text: 'É' }, { text: 'a' }, { text: 'f' }, { text: 'B' }],
      ['a: e3', 'B: e5', 'É: e2', 'f: e0,e4', 'no t: e1'],
    ],
    [
      'numbers, 0 among them',
      field('n', 'Number'),
      [{ number: 10 }, { number: 0 }, {}, { number: 2 }],
      ['0.00: e1', '2.00: e3', '10.00: e0', 'no n: e2'],
    ],
    [
      'categories, in their order',
      stage,
      [{ categories: [3] }, { categories: [] }, { categories: [3, 1] }, { categories: [1, 3] }, { categories: [2] }],
      ['Doing: e4', 'Done: e0', 'Done, Idea: e2,e3', 'no s: e1'],
    ],
    [
      'people, by name',
      field('p', 'Persons'),
      [{ persons: [1] }, {}, { persons: [2, 1] }, { persons: [9] }],
      ['no p: e3', 'Elif, Mara: e2', 'Mara: e0', 'no p: e1'],
    ],
    [
      'references without a name, or to what is hidden from them',
      field('r', 'References'),
      [
        { references: ['x'], references_sort: [{ uuid: 'x', listId: 2, displayString: '' }] },
        {},
        { references: ['y'], references_sort: [{ uuid: 'y', listId: 2, ACCESS_DENIED: true }] },
      ],
      ['No access: e2', 'Untitled: e0', 'no r: e1'],
    ],
  ])('of %s', (_case, element, values, expected) => expect(titles(element, ...values)).toEqual(expected))

  test('of dates there are none', () =>
    expect(() => groupEntries([entry('a')], grouping(field('d', 'Date')))).toThrow('Unsupported groupBy element'))

  test('within groups have keys and filters that begin with those around them', () => {
    const groups = groupEntries([entry('a', { s: { categories: [1] }, t: { text: 'x' } })], grouping(stage, text))
    expect(getAllGroupKeys(groups)).toEqual(['root-group-s-1', 'root-group-s-1-t-x'])
    expect(findGroup('root-group-s-1-t-x', groups)?.title).toBe('x')
    const filterTree = { AND: { TERMS: [{ elementId: text.id, text: 'y' }] } }
    // The group's own terms come outermost first, and the table's filter is nested beside them as
    // a further AND, so both must hold.
    const filter = buildFilterForGroup('root-group-s-1-t-x', { groups, listElements: [stage, text], filterTree })
    expect(filter).toMatchObject({
      AND: { TERMS: [{ elementId: stage.id, filterCategories: [1], modus: 'equals' }, { text: 'x' }], ...filterTree },
    })
    // The root group narrows nothing, so the very same filter object comes back, not a copy.
    expect(buildFilterForGroup('root-group', { groups, listElements: [], filterTree })).toBe(filterTree)
  })
})

function rowsOf(entries: ListEntry[], elements: ListElement[] = [], given: Partial<BodyRows> = {}) {
  const rows = buildTableRows({
    groups: groupEntries(entries, grouping(...elements)),
    listElements: elements,
    collapsedGroupKeys: new Set(),
    heights: { header: 30, groupHeader: 40, entry: 34, default: 34 },
    hierarchy: null,
    offerInlineCreationOfEntries: true,
    ...given,
  })
  // Goes through at() for each index, because entry rows are made only when asked for.
  const all = Array.from({ length: rows.length }, (_, index) => rows.at(index) as TableViewRow)
  // placeOf has to undo at() for each row, which also fails if two rows share a key.
  expect(all.map(({ key }) => rows.placeOf(key))).toEqual(all.map((_, index) => index))
  // Entry rows are left out, as they share one height. A single entry without groups gives 30, 34,
  // 30: header, the row for adding, and the footer, which takes the header's height.
  expect(rows.heights.sizes).toEqual(all.filter(({ type }) => type !== 'entryRow').map(({ height }) => height))
  // Without the header and the footer.
  return all.slice(1, -1)
}
/**
 * The number comes from entryRowIndex, not from the place in the list, so gaps left by hidden
 * entries show up.
 */
const shown = (rows: ReturnType<typeof rowsOf>) =>
  rows.map(row => (row.type === 'entryRow' ? `${row.entryRowIndex} ${row.key}` : row.type))

const staged = [
  entry('a', { s: { categories: [1] } }),
  entry('b', { s: { categories: [2] } }),
  entry('c', { s: { categories: [2] } }),
]

describe('rows', () => {
  // Entries are counted before a folded group's content is dropped: with "a" folded away, "b" is
  // still 1. Without any group only the closing spacer remains. A folded group keeps its header
  // but loses the headers and spacers within.
  test.each<[string, ListEntry[], ListElement[], Partial<BodyRows>, string[]]>([
    ['without groups', staged.slice(0, 2), [], {}, ['0 a', '1 b', 'addEntryRow']],
    ['of an empty table', [], [], {}, ['addEntryRow']],
    ['of an empty table with groups', [], [stage], {}, ['spacerRow']],
    [
      'of groups',
      staged,
      [stage],
      { offerInlineCreationOfEntries: false },
      ['spacerRow', 'groupHeaderRow', '0 a', 'spacerRow', 'groupHeaderRow', '1 b', '2 c', 'spacerRow'],
    ],
    [
      'of a folded group: the others keep their numbers',
      staged,
      [stage],
      { offerInlineCreationOfEntries: false, collapsedGroupKeys: new Set(['root-group-s-1']) },
      ['spacerRow', 'groupHeaderRow', 'spacerRow', 'groupHeaderRow', '1 b', '2 c', 'spacerRow'],
    ],
    [
      'of a folded group with groups in it',
      staged,
      [stage, text],
      { offerInlineCreationOfEntries: false, collapsedGroupKeys: new Set(['root-group-s-2']) },
      ['spacerRow', 'groupHeaderRow', 'groupHeaderRow', '0 a', 'spacerRow', 'spacerRow', 'groupHeaderRow', 'spacerRow'],
    ],
  ])('%s', (_case, entries, elements, given, expected) =>
    expect(shown(rowsOf(entries, elements, given))).toEqual(expected),
  )

  test('of subentries, hidden ones counted too', () => {
    const hierarchy = {
      sortedEntriesByDirectParent: new Map([
        ['a', [entry('a1'), entry('a2')]],
        ['a1', [entry('a11')]],
      ]),
      // Only "a11" is hidden. It still takes number 2, between "a1" with 1 and "a2" with 3.
      isBelowCollapsed: ({ uuid }: ListEntry) => uuid === 'a11',
    }
    expect(shown(rowsOf([entry('a'), entry('b')], [], { hierarchy, offerInlineCreationOfEntries: false }))).toEqual([
      '0 a',
      '1 a1',
      '3 a2',
      '4 b',
    ])
  })

  test('each level stands further in', () => {
    const rows = rowsOf(staged, [stage, text]).filter(({ type }) => type === 'entryRow')
    // Two levels of groups leave one parent key above the inner group: 1 * 15 + 10 = 25.
    expect(rows.map(indentOf)).toEqual([25, 25, 25])
    // Rows in the root group are not indented; the fourth is the row for adding an entry.
    expect(rowsOf(staged).map(indentOf)).toEqual([0, 0, 0, 0])
  })
})
