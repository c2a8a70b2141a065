import 'temporal-polyfill/global'
import { expect, test } from 'vitest'
import type { NewEntry } from '#contract/entries'
import { dateTimeFilterModi } from '../constants/data-model/filters'
import type { FieldTypeName } from '../elements/element-categories'
import { aField } from '../entries/testing'
import { TooMuchEffort, withinEffort } from '../utils/effort'
import { makeRandom } from '../utils/random'
import { isFilterTree } from './check-tree'
import type { FilterContext } from './context'
import { pickNamedValues, tryToMatchEntryForFilter } from './fill-entry'
import { compileFilter, filterListEntries } from './filter-entries'
import { combineFilterTrees, type FilterNode, type FilterTerm, type FilterTree } from './filter-tree'
import { compileModus } from './modes'
import { compileStoredFilter } from './stored-filter'

const types = {
  title: 'Textfield',
  notes: 'Textfield',
  price: 'Number',
  due: 'Date',
  stage: 'Categories',
  people: 'Persons',
  paid: 'Checkbox',
  papers: 'Files',
  place: 'Hierarchy',
  tree: 'Subentries',
  archived: 'Deprecated_at',
  author: 'Created_by',
} as const satisfies Record<string, FieldTypeName>
type Field = keyof typeof types
const fields = Object.entries(types).map(([uuid, type], index) => aField(type, uuid, { id: index + 1 }))
const idOf = (field: Field) => fields.find(({ uuid }) => uuid === field)?.id

const context: FilterContext = {
  listElementsByUuid: Object.fromEntries(fields.map(field => [field.uuid, field])),
  // There it is still Sunday, 9 March.
  now: Date.parse('2031-03-10T03:00:00Z'),
  currentUser: { id: 7, timezone: 'America/New_York', settings: { startOfTheWeek: 'Mon' } },
  userTagAssignments: [{ listId: 1, listEntryId: 5, tagIds: [3, 4] }],
}
const meets = (tree: FilterTree, values: object) => compileFilter(tree, context)({ listId: 1, ...values } as NewEntry)

/** The field, its term, values that meet it, values that don't. */
const terms: [what: string, field: Field | null, term: FilterTerm, met: object[], unmet: object[]][] = [
  [
    'texts in any case',
    'title',
    { modus: 'contains', text: 'RED' },
    [{ title_text: 'Tired' }],
    [{ title_text: 'Blue' }, {}],
  ],
  [
    'words without their markup',
    'notes',
    { modus: 'contains', text: 'r&d' },
    [{ notes_textType: 'html', notes_text: '<p>R&amp;D</p>', notes_searchText: 'R&D' }, { notes_text: 'R&D' }],
    [{ notes_textType: 'html', notes_text: '<p title="R&D">x</p>', notes_searchText: 'x' }],
  ],
  [
    'an absent text is an empty one',
    'title',
    { modus: 'isEmpty' },
    [{}, { title_text: '' }, { title_text: null }],
    [{ title_text: ' ' }],
  ],
  [
    'an absent number counts as 0',
    'price',
    { modus: 'greaterOrEqual', numberFrom: -5 },
    [{}, { price_number: 3 }],
    [{ price_number: -6 }],
  ],
  ['no number lies above nothing', 'price', { modus: 'greaterOrEqual', numberFrom: '' }, [], [{}, { price_number: 3 }]],
  [
    'the upper bound has its own place',
    'price',
    { modus: 'lessOrEqual', numberTo: '2.5' },
    [{ price_number: 2.5 }],
    [{ price_number: 2.6 }],
  ],
  ['a number contains no text', 'price', { modus: 'contains', numberFrom: 3 }, [], [{ price_number: 3 }]],
  [
    'equal sets',
    'stage',
    { filterCategories: [1, 2] },
    [{ stage_categories: [2, 1] }, { stage_categories: [1, 2, 2] }],
    [{ stage_categories: [1] }, {}],
  ],
  [
    'one of several',
    'stage',
    { modus: 'contains', filterCategories: [1, 2] },
    [{ stage_categories: [2, 3] }],
    [{ stage_categories: [3] }, {}],
  ],
  [
    'one of none asks for nothing',
    'stage',
    { modus: 'contains', filterCategories: [] },
    [{ stage_categories: [3] }, {}],
    [],
  ],
  ['mine', 'people', { modus: 'containsCurrentUser' }, [{ people_persons: [6, 7] }], [{ people_persons: [6] }, {}]],
  ['nobody made it', 'author', { modus: 'isEmpty' }, [{ created_by: null }], [{ created_by: 7 }]],
  [
    'an absent tick is none',
    'paid',
    { checked: 'notSelected' },
    [{}, { paid_checked: false }],
    [{ paid_checked: true }],
  ],
  [
    'names of files',
    'papers',
    { modus: 'contains', text: '.pdf' },
    [{ papers_filesData: [{ fileName: 'A.PDF' }] }],
    [{}],
  ],
  ['any date is none, too', 'due', { dateType: dateTimeFilterModi.EVERYTIME }, [{}, { due_date: '2031-03-09' }], []],
  [
    "today is the reader's",
    'due',
    { dateType: dateTimeFilterModi.TODAY },
    [
      { due_date: '2031-03-09', due_hasTime: false },
      { due_date: '2031-03-10T03:59:00.000Z', due_hasTime: true },
    ],
    [{ due_date: '2031-03-10', due_hasTime: false }, { due_date: '2031-03-10T04:00:00.000Z', due_hasTime: true }, {}],
  ],
  [
    'a date meets every day that it covers',
    'due',
    { dateType: dateTimeFilterModi.CUSTOM, dateFrom: '2031-03-11T04:00:00.000Z', dateTo: '2031-03-12T03:59:59.999Z' },
    [
      { due_date: '2031-03-10', due_endDate: '2031-03-12' },
      { due_date: '2031-03-10', due_duration: '2 days' },
      { due_date: '2031-03-11' },
    ],
    [
      { due_date: '2031-03-10' },
      { due_date: '2031-03-10', due_duration: '1 day' },
      { due_date: '2031-03-12', due_endDate: '2031-03-13' },
    ],
  ],
  [
    'a day that a colleague in Berlin chose',
    'due',
    {
      dateType: dateTimeFilterModi.CUSTOM,
      dateFrom: '2031-03-11T00:00:00.000+01:00',
      dateTo: '2031-03-11T23:59:59.999+01:00',
    },
    [{ due_date: '2031-03-11' }, { due_date: '2031-03-12T03:00:00.000Z', due_hasTime: true }],
    [
      { due_date: '2031-03-10' },
      { due_date: '2031-03-12' },
      { due_date: '2031-03-11T03:00:00.000Z', due_hasTime: true },
    ],
  ],
  [
    'a day begins before a later moment of it',
    'due',
    { dateType: dateTimeFilterModi.CUSTOM, dateFrom: '2031-03-11T12:00:00.000Z' },
    [{ due_date: '2031-03-12' }],
    [{ due_date: '2031-03-11' }],
  ],
  [
    'when it was archived',
    'archived',
    { dateType: dateTimeFilterModi.YESTERDAY },
    [{ deprecated_at: '2031-03-08T12:00:00.000Z' }],
    [{ deprecated_at: '2031-03-09T12:00:00.000Z' }, { deprecated_at: null }],
  ],
  ['a level', 'place', { level: '1' }, [{ place_value: '00000001.00000002' }], [{ place_value: '00000001' }, {}]],
  ['depths', 'tree', { lower: 1, upper: 1 }, [{ tree_path: '1.2' }], [{ tree_path: '1' }, { tree_path: '1.2.3' }, {}]],
  [
    'below an entry',
    'tree',
    { ancestorUuid: 'root' },
    [{ tree_parents: ['root', 'x'] }],
    [{ uuid: 'root', tree_parents: [] }, {}],
  ],
  [
    'an entry and all below',
    'tree',
    { ancestorUuid: 'root', includeAncestor: true },
    [{ uuid: 'root' }, { tree_parents: ['root'] }],
    [{ uuid: 'x' }],
  ],
  ['outside the tree', 'tree', { connected: false }, [{ tree_connected: false }], [{ tree_connected: true }]],
  ['my tags', null, { type: 'userTags', modus: 'contains', tagIds: [4] }, [{ id: 5 }], [{ id: 6 }, {}]],
  ['a constant', null, { type: 'constant', value: true }, [{}], []],
  [
    'any field',
    null,
    { elementId: 'ALL_ELEMENTS', modus: 'contains', text: 'an' },
    [{ people_persons_sort: [{ initials: 'AN' }] }],
    [{ title_text: 'x' }, { notes_textType: 'html', notes_text: '<span>x</span>', notes_searchText: 'x' }],
  ],
  [
    'any field, typed without accents',
    null,
    { elementId: 'ALL_ELEMENTS', modus: 'contains', text: 'riviere', ignoresAccents: true },
    [{ title_text: 'Rue de la RIVIÈRE' }, { people_persons_sort: [{ displayname: 'Jean Rivière' }] }],
    [{ title_text: 'Rive' }],
  ],
  [
    'any field, a phone number',
    null,
    { elementId: 'ALL_ELEMENTS', modus: 'contains', text: '07700900123', ignoresAccents: true },
    [{ title_text: 'Call 07700 900123' }],
    [{ title_text: '07700 900124' }],
  ],
  [
    'any field, typed with accents',
    null,
    { elementId: 'ALL_ELEMENTS', modus: 'contains', text: 'rivière', ignoresAccents: true },
    [{ title_text: 'Rivière' }],
    [{ title_text: 'Riviere' }],
  ],
  [
    'any field, typed in the small letters of Turkish',
    null,
    { elementId: 'ALL_ELEMENTS', modus: 'contains', text: 'içel sınavı', ignoresAccents: true },
    [{ title_text: 'İÇEL SINAVI' }],
    [{ title_text: 'İçel Sinema' }],
  ],
  // Such a filter may say what somebody is allowed to see.
  [
    'any field, in a stored filter',
    null,
    { elementId: 'ALL_ELEMENTS', modus: 'contains', text: 'riviere' },
    [{ title_text: 'Riviere' }],
    [{ title_text: 'Rivière' }],
  ],
]
test.each(terms)('%s', (_what, field, given, met, unmet) => {
  const term = field ? { elementId: idOf(field), ...given } : given
  for (const [negated, yes, no] of [
    [false, met, unmet],
    [true, unmet, met],
  ] as const) {
    const filtered = (values: readonly object[]) =>
      values.filter(entry => meets({ AND: { TERMS: [{ ...term, negated }] } }, entry))
    expect([filtered(yes), filtered(no)]).toEqual([yes, []])
  }
})

test('a term on a field that is gone is not met, negated or not', () => {
  expect([false, true].map(negated => meets({ AND: { TERMS: [{ elementId: 99, negated }] } }, {}))).toEqual([
    false,
    false,
  ])
})
const nested = (depth: number): object => (depth ? { AND: nested(depth - 1) } : {})
test.each<[what: string, tree: unknown, isReadable: boolean]>([
  ['nothing asked', {}, true],
  [
    'a term of an unknown kind',
    { OR: { TERMS: [{ elementId: 99, modus: 'constructor', filterCategories: null }], AND: undefined } },
    true,
  ],
  [
    'numbers written as text, and what older versions left there',
    { AND: { TERMS: [{ elementId: idOf('price'), numberFrom: '5', negated: null, active: { since: 1 } }] } },
    true,
  ],
  [
    'an object in place of a number',
    { AND: { TERMS: [{ elementId: idOf('price'), numberFrom: { toString: 1, valueOf: 1 } }] } },
    false,
  ],
  ['a list', [], false],
  ['a wrong key, which would let all entries pass', { AND: { terms: [{}] } }, false],
  ['terms that are no list', { AND: { TERMS: {} } }, false],
  ['a term that is none', { AND: { TERMS: [null] } }, false],
  ['one category in place of several', { AND: { TERMS: [{ elementId: idOf('stage'), filterCategories: 5 }] } }, false],
  ['more depth than can be read', nested(1000), false],
])('read from outside: %s', (_what, tree, isReadable) => {
  expect(isFilterTree(tree)).toBe(isReadable)
  if (isReadable) expect(() => meets(tree as FilterTree, {})).not.toThrow()
})

test('terms on dates count as the work that they are', () => {
  const dateType = dateTimeFilterModi.THIS_YEAR
  const tree = { AND: { TERMS: Array.from({ length: 1000 }, () => ({ elementId: idOf('due'), dateType })) } }
  const entry = { due_date: '2031-03-02', due_endDate: '2031-03-09' } as NewEntry
  expect(() => withinEffort(10_000, () => compileFilter(tree, context))).toThrow(TooMuchEffort)
  const isMet = compileFilter(tree, context)
  expect(() => withinEffort(10_000, () => isMet(entry))).toThrow(TooMuchEffort)
  expect(isMet(entry)).toBe(true)
})

test('a stored filter that compares in no known way is met by no entry', () => {
  for (const field of ['title', 'price', 'people'] as const)
    for (const modus of ['contains', 'resembles']) {
      const tree = { AND: { TERMS: [{ elementId: idOf(field), modus, text: '', filterPersons: [] }] } }
      const isMet = compileStoredFilter(tree, context)({ title_text: 'Red', price_number: 5, people_persons: [7] })
      expect(isMet, `${field} ${modus}`).toBe(modus === 'contains' && field !== 'price')
    }
})

test('what a tree needs and does not get is said, not guessed', () => {
  const tagged: FilterTree = { AND: { TERMS: [{ type: 'userTags', tagIds: [1] }] } }
  expect(() => filterListEntries({ ...context, listEntries: [], filter: tagged, userTagAssignments: null })).toThrow(
    'userTagAssignments are required',
  )
  expect(() => meets({ AND: { TERMS: [{ elementId: idOf('place') }] } }, {})).toThrow(
    'Hierarchy Filter: level is required.',
  )
})

test.each(['Africa/Cairo', 'Australia/Sydney', 'America/New_York'])(
  'in %s a day and a span of one day meet the same ranges',
  timezone => {
    const { below } = makeRandom(4)
    const anyMoment = () =>
      new Date(Date.parse('2025-01-01T00:00:00Z') + below(24 * 400) * 3_600_000 + below(2)).toISOString()
    for (let round = 0; round < 2000; round++) {
      const dateFrom = anyMoment()
      const filter: FilterTree = {
        AND: {
          TERMS: [
            {
              elementId: idOf('due'),
              dateType: dateTimeFilterModi.CUSTOM,
              ...(below(2) ? { dateFrom } : { dateTo: dateFrom }),
            },
          ],
        },
      }
      const isMet = compileFilter(filter, { ...context, currentUser: { id: 7, timezone } })
      const start = Date.parse(dateFrom)
      const hours = 3_600_000
      for (const moment of [start - 24 * hours, start, start + 24 * hours]) {
        const day = { due_date: new Date(moment).toISOString().slice(0, 10) }
        expect(isMet(day as NewEntry), `${dateFrom} ${day.due_date}`).toBe(
          isMet({ ...day, due_duration: '1 day' } as NewEntry),
        )
      }
    }
  },
)

/** Trees, entries, and a plain reading of what the one asks of the other. */
function makeModel(seed: number) {
  const { below, pick } = makeRandom(seed)
  const some = <T>(limit: number, make: () => T) => Array.from({ length: below(limit + 1) }, make)
  const day = () => `2031-03-0${1 + below(9)}`
  const word = () => pick(['', 'a', 'B', 'ab', 'Bab'])
  const start = (day: string) => `${day}T05:00:00.000Z`

  const term = (): FilterTerm => ({
    negated: below(3) === 0,
    ...pick<() => FilterTerm>([
      () => ({ elementId: idOf('title'), modus: pick(['contains', 'startsWith', 'equals'] as const), text: word() }),
      () => ({ elementId: idOf('price'), modus: 'greaterOrEqual', numberFrom: below(4) - 1 }),
      () => ({
        elementId: idOf('stage'),
        modus: pick(['contains', 'equals'] as const),
        filterCategories: some(2, () => below(3)),
      }),
      () => ({ elementId: idOf('due'), dateType: dateTimeFilterModi.CUSTOM, dateFrom: start(day()) }),
      () => ({ elementId: idOf('paid'), checked: pick(['selected', 'notSelected'] as const) }),
    ])(),
  })
  const node = (depth: number): FilterNode => ({
    TERMS: some(3, term),
    ...(depth && below(2) ? { AND: node(depth - 1) } : {}),
    ...(depth && below(2) ? { OR: node(depth - 1) } : {}),
  })
  const entry = () => ({
    title_text: word(),
    price_number: pick([null, -1, 0, 1, 2]),
    stage_categories: some(2, () => below(3)),
    due_date: pick([null, day()]),
    paid_checked: pick([true, false, null]),
  })
  return { tree: (): FilterTree => ({ [pick(['AND', 'OR'])]: node(2) }), entry }
}
type ModelEntry = ReturnType<ReturnType<typeof makeModel>['entry']>

function meetsTerm(term: FilterTerm, entry: ModelEntry): boolean {
  const text = entry.title_text.toLowerCase()
  const query = (term.text ?? '').toLowerCase()
  const held = entry.stage_categories
  const wanted = term.filterCategories ?? []
  if (term.elementId === idOf('title'))
    return term.modus === 'equals'
      ? text === query
      : term.modus === 'startsWith'
        ? text.startsWith(query)
        : text.includes(query)
  if (term.elementId === idOf('price')) return (entry.price_number ?? 0) >= Number(term.numberFrom)
  if (term.elementId === idOf('due'))
    return entry.due_date !== null && entry.due_date >= String(term.dateFrom).slice(0, 10)
  if (term.elementId === idOf('paid')) return (entry.paid_checked === true) === (term.checked === 'selected')
  if (term.modus === 'contains') return wanted.length === 0 || held.some(id => wanted.includes(id))
  return held.every(id => wanted.includes(id)) && wanted.every(id => held.includes(id))
}
function meetsNode(node: FilterNode, operator: 'AND' | 'OR', entry: ModelEntry): boolean {
  const terms = (node.TERMS ?? []).map(term => meetsTerm(term, entry) !== Boolean(term.negated))
  const all = [
    terms.length === 0 || (operator === 'AND' ? !terms.includes(false) : terms.includes(true)),
    ...(node.AND ? [meetsNode(node.AND, 'AND', entry)] : []),
    ...(node.OR ? [meetsNode(node.OR, 'OR', entry)] : []),
  ]
  return operator === 'AND' ? !all.includes(false) : all.includes(true)
}
const meetsTree = ({ AND, OR }: FilterTree, entry: ModelEntry) =>
  AND ? meetsNode(AND, 'AND', entry) : meetsNode(OR ?? {}, 'OR', entry)

test.each([1, 2, 3])('random trees, alone and combined, find what a plain reading of them finds (seed %i)', seed => {
  const model = makeModel(seed)
  const entries = Array.from({ length: 50 }, model.entry)
  for (let round = 0; round < 300; round++) {
    const a = model.tree()
    const b = model.tree()
    for (const [filter, expected] of [
      [a, (entry: ModelEntry) => meetsTree(a, entry)],
      [combineFilterTrees(a, b), (entry: ModelEntry) => meetsTree(a, entry) && meetsTree(b, entry)],
    ] as const) {
      const found = filterListEntries({ ...context, listEntries: entries as NewEntry[], filter })
      expect(found, JSON.stringify(filter)).toEqual(entries.filter(expected))
    }
  }
})

const fill = (entry: object, terms: readonly FilterTerm[]) =>
  tryToMatchEntryForFilter({
    entry: entry as NewEntry,
    filter: { AND: { TERMS: terms } },
    elementsById: Object.fromEntries(fields.map(field => [field.id, field])),
    timezone: context.currentUser?.timezone,
    now: context.now,
    userId: 7,
  })

test.each<[what: string, field: Field | null, term: FilterTerm, entry: object, filled: object]>([
  [
    'the first empty text takes what is searched anywhere',
    null,
    { elementId: 'ALL_ELEMENTS', modus: 'contains', text: 'x' },
    { title_text: 'a' },
    { notes_text: 'x' },
  ],
  [
    'nothing where the title has what is searched',
    null,
    { elementId: 'ALL_ELEMENTS', modus: 'contains', text: 'river' },
    { title_text: 'Boat on the River' },
    {},
  ],
  ['a text that must not be empty', 'title', { modus: 'isEmpty', negated: true }, {}, { title_text: 'Not Empty' }],
  [
    'of several categories the first',
    'stage',
    { modus: 'contains', filterCategories: [2, 3] },
    {},
    { stage_categories: [2] },
  ],
  [
    'all categories where all are asked for',
    'stage',
    { filterCategories: [2, 3] },
    { stage_categories: [] },
    { stage_categories: [2, 3] },
  ],
  ['what somebody chose stays', 'stage', { filterCategories: [2] }, { stage_categories: [1] }, {}],
  ['a number that fits stays', 'price', { modus: 'greaterOrEqual', numberFrom: '10' }, { price_number: 20 }, {}],
  [
    'a number that does not fit gives way',
    'price',
    { modus: 'greaterOrEqual', numberFrom: '10' },
    { price_number: 5 },
    { price_number: 10 },
  ],
  ['nothing for what is ruled out', 'title', { modus: 'contains', negated: true, text: 'x' }, {}, {}],
  ['nothing for what the system writes', 'author', { filterPersons: [7] }, {}, {}],
  ['into the tree', 'tree', { connected: true, lower: 0 }, {}, { tree_connected: true }],
])('fills in %s', (_what, field, term, entry, filled) => {
  expect(fill(entry, [field ? { elementId: idOf(field), ...term } : term])).toEqual({ ...entry, ...filled })
})

test('whoever makes an entry under a filter gets the values that it names, and none that it only limits', () => {
  const elementsById = Object.fromEntries(fields.map(field => [field.id, field]))
  const [title, stage, price, due] = (['title', 'stage', 'price', 'due'] as const).map(idOf)
  const timezone = 'America/New_York'
  const day = { dateType: dateTimeFilterModi.CUSTOM, dateFrom: '2031-03-11T04:00:00.000Z' }
  const named: FilterTerm[] = [
    { elementId: stage, modus: 'contains', filterCategories: [2] },
    { elementId: price, modus: 'equals', numberFrom: '10' },
    { elementId: due, ...day, dateTo: '2031-03-12T03:59:59.999Z' },
  ]
  const limits: FilterTerm[] = [
    { elementId: price, modus: 'lessOrEqual', numberFrom: '20' },
    { elementId: due, ...day, dateTo: '2031-03-13T03:59:59.999Z' },
    { elementId: due, ...day },
    { elementId: title, modus: 'isEmpty', negated: true },
    { elementId: title, modus: 'contains', text: 'x' },
    { elementId: 'ALL_ELEMENTS', modus: 'contains', text: 'x' },
    { elementId: stage, modus: 'contains', filterCategories: [2, 3] },
  ]
  const pick = (filter: FilterTree) => pickNamedValues(filter, elementsById as never, { timezone }).AND?.TERMS
  const [first, ...others] = named as [FilterTerm, ...FilterTerm[]]
  expect(pick({ AND: { TERMS: [...limits, ...named] } })).toEqual(named)
  // One alternative is none.
  expect(pick({ OR: { AND: { TERMS: named } } })).toEqual(named)
  expect(pick({ OR: { TERMS: named } })).toEqual([])
  expect(pick({ AND: { TERMS: [first], OR: { TERMS: others } } })).toEqual([first])
  expect(pick({ OR: { TERMS: [first], AND: { TERMS: others } } })).toEqual([])
})

test('a new entry stays in the view in which it was made, whatever date the view asks for', () => {
  const dateFrom = '2031-05-01T04:00:00.000Z'
  const dateTo = '2031-05-03T03:59:59.999Z'
  const dates = [
    ...Object.values(dateTimeFilterModi).map(dateType => ({ dateType, dateFrom })),
    { dateType: dateTimeFilterModi.CUSTOM, dateTo },
  ]
  const mine: FilterTerm = { elementId: idOf('people'), modus: 'containsCurrentUser' }
  for (const date of dates) {
    const terms = [mine, { elementId: idOf('due'), ...date }]
    for (const due_hasTime of [true, false])
      expect(meets({ AND: { TERMS: terms } }, fill({ due_hasTime }, terms)), JSON.stringify(date)).toBe(true)
  }
})

test('whole numbers are compared as numbers, too', () => {
  const isAtMostNine = compileModus({ query: '9', primaryType: 'integer', modusServerName: 'lessOrEqual' })
  expect([9, 10].map(isAtMostNine)).toEqual([true, false])
})
