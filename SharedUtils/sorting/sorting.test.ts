import 'temporal-polyfill/global'
import { expect, test, vi } from 'vitest'
import type { ListEntry } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { aField } from '../entries/testing'
import { languages } from '../formats/languages'
import { localeAwareOrderBy } from '../utils/collections'
import { makeRandom } from '../utils/random'
import { compileOrder, orderListEntries, orderListEntriesForSources } from './entry-order'
import { keepEntries } from './kept-entries'
import { getPrimaryColumn } from './primary-column'
import { reorderPart } from './reorder-part'
import { getListEntrySortingHandler, type OrderBy, type SortedSource } from './sorting-handler'

const someCategories = [31, 32, 33].map(id => ({
  id,
  uuid: `${id}`,
  name: `${id}`,
  colorHex: '',
  resourceRole: id === 33 ? ('done' as const) : null,
}))
const listElements = [
  aField('Textfield', 'title', { id: 1 }),
  aField('Number', 'price', { id: 2 }),
  aField('Date', 'due', { id: 3 }),
  aField('Checkbox', 'paid', { id: 4, shortId: 'short-paid' }),
  aField('Categories', 'stage', {
    id: 5,
    resourceRole: 'stage',
    elementData: { predefinedCategories: someCategories },
  }),
  aField('References', 'papers', { id: 6 }),
  aField('Created_at', 'made', { id: 7 }),
  aField('Deprecated_by', 'archiver', { id: 8 }),
  aField('Number', 'rank', { id: 9, businessData: { number: 5 } }),
]
const anEntry = (id: number, values: object) =>
  ({ id, uuid: `uuid-${id}`, listId: 1, sortOrder: id, ...values }) as ListEntry
const idsOf = (entries: readonly ListEntry[]) => entries.map(({ id }) => id)
/** Of the entries with these values, in their order: the places that they take. */
const placesOf = (orderBy: OrderBy, values: readonly object[], query?: string) =>
  idsOf(
    compileOrder(orderBy, { listElements, query }).sort(values.map((value, place) => anEntry(place, value)).reverse()),
  )

test.each<[what: string, elementId: number, ascending: object[], without: object[]]>([
  [
    'texts by letters, not by codes',
    1,
    [{ title_text: 'a' }, { title_text: 'Ä' }, { title_text: 'b' }],
    [{}, { title_text: '' }, { title_text: null }],
  ],
  ['numbers', 2, [{ price_number: -1 }, { price_number: 0 }, { price_number: 10 }], [{}, { price_number: null }]],
  [
    'dates, the first ones of all included',
    3,
    [{ due_date: '1969-01-01' }, { due_date: '1970-01-01' }, { due_date: '1970-01-01T08:00:00.000Z' }],
    [{}],
  ],
  ['ticks', 4, [{}, { paid_checked: true }], []],
  // By the last stage reached, then by the one before.
  [
    'stages',
    5,
    [{ stage_categories: [32] }, { stage_categories: [33, 31] }, { stage_categories: [32, 33] }],
    [{}, { stage_categories: [] }],
  ],
  [
    'titles of references',
    6,
    [{ papers_references_sort: [{ displayString: 'A' }] }, { papers_references_sort: [{ displayString: 'b' }] }],
    [{}],
  ],
  [
    'the age, also of what was moved here',
    7,
    [
      { created_at: '2031-01-02T00:00:00Z', origin_created_at: '2030-01-01T00:00:00Z' },
      { created_at: '2031-01-01T00:00:00Z' },
    ],
    [],
  ],
  [
    'who archived it',
    8,
    [{ deprecated_by_displayname: 'Amira' }, { deprecated_by_displayname: 'Mara' }],
    [{ deprecated_by_displayname: null }, {}],
  ],
  ['a default for what is absent', 9, [{ rank_number: 4 }, {}, { rank_number: 6 }], [{ rank_number: null }]],
])('%s, and what has none last both ways', (_what, elementId, ascending, without) => {
  const values = [...ascending, ...without]
  const places = values.map((_, place) => place)
  const has = ascending.length
  expect(placesOf({ elementId, direction: 'asc' }, values)).toEqual(places)
  expect(placesOf({ elementId, direction: 'DESC' }, values)).toEqual([
    ...places.slice(0, has).reverse(),
    ...places.slice(has),
  ])
})

test.each<[what: string, orderBy: OrderBy, query: string | undefined, ascending: object[]]>([
  ['by hand where nothing is said', null, undefined, [{ sortOrder: 9 }, { sortOrder: '10' }, { sortOrder: 11 }]],
  [
    'the best answers first',
    null,
    'red car',
    [{ title_text: 'Red Car' }, { title_text: 'a red car' }, { title_text: 'red' }, { title_text: 'blue' }],
  ],
  [
    'what is done and nothing else last',
    { column: 'taskIsDone', direction: 'asc' },
    undefined,
    [{ stage_categories: [33, 31] }, { stage_categories: [33] }],
  ],
  [
    'never archived before archived',
    { column: 'deprecated_at', direction: 'asc' },
    undefined,
    [{ deprecated_at: null }, {}, { deprecated_at: '2031-01-01T00:00:00Z' }],
  ],
  [
    'one after the other',
    [
      { elementShortId: 'short-paid', direction: 'desc' },
      { elementId: 2, direction: 'asc' },
    ],
    undefined,
    [{ paid_checked: true, price_number: 2 }, { paid_checked: true, price_number: 3 }, { price_number: 1 }],
  ],
])('%s', (_what, orderBy, query, ascending) => {
  expect(placesOf(orderBy, ascending, query)).toEqual(ascending.map((_, place) => place))
})

test('ties are settled as the server numbered the entries, those that it does not know yet last', () => {
  const unsent = (uuid: string, created_at: string) => ({
    ...anEntry(0, { created_at }),
    id: undefined,
    uuid,
    sortOrder: 1,
  })
  const expected = [
    anEntry(2, { sortOrder: 1 }),
    anEntry(10, { sortOrder: 1 }),
    unsent('b', '2031-01-01T00:00:00Z'),
    unsent('a', '2031-01-02T00:00:00Z'),
  ]
  expect(orderListEntries({ listElements, listEntries: expected.toReversed() })).toEqual(expected)
})

test('a criterion on a field that is gone is skipped', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(
    placesOf(
      [
        { elementId: 99, direction: 'asc' },
        { elementId: 2, direction: 'asc' },
      ],
      [{ price_number: 1 }, { price_number: 2 }],
    ),
  ).toEqual([0, 1])
  expect(warn).toHaveBeenCalledWith('Field not found.', { elementId: 99, direction: 'asc' })
  warn.mockRestore()
})

test.each<[what: string, sources: SortedSource[], sorted: number[]]>([
  [
    'list by list, each by its own criteria',
    [
      {
        listId: 2,
        orderBy: [
          { column: 'sourceIndex', direction: 'asc' },
          { column: 'sortOrder', direction: 'asc' },
        ],
      },
      {
        listId: 1,
        orderBy: [
          { column: 'sourceIndex', direction: 'asc' },
          { elementId: 1, direction: 'asc' },
        ],
      },
    ],
    [4, 3, 2, 1],
  ],
  [
    'first what has nothing to say to a criterion',
    [
      {
        listId: 1,
        orderBy: [
          { column: 'constant', value: 1, direction: 'asc' },
          { elementId: 1, direction: 'asc' },
        ],
      },
      { listId: 2, orderBy: { column: 'constant', value: 1, direction: 'asc' } },
    ],
    [3, 4, 2, 1],
  ],
  // A number and a text have no order of their own, but every device must show the same one.
  ['numbers before texts', [{ listId: 1, orderBy: { elementId: 1, direction: 'asc' } }, { listId: 2 }], [4, 3, 2, 1]],
])('entries of several lists: %s', (_what, sources, sorted) => {
  const listEntriesByListId = {
    1: [anEntry(1, { title_text: 'b' }), anEntry(2, { title_text: 'a' })],
    2: [anEntry(3, { listId: 2, sortOrder: 8 }), anEntry(4, { listId: 2, sortOrder: 7 })],
  }
  const entries = orderListEntriesForSources({
    listEntriesByListId,
    sources,
    listElementsByListId: { 1: listElements, 2: [] },
  })
  expect(idsOf(entries)).toEqual(sorted)
})

/** Entries with many ties, and criteria over them. */
function makeModel(seed: number) {
  const { below, pick } = makeRandom(seed)
  const entry = (id: number) =>
    anEntry(id, {
      sortOrder: pick([1, 2, '3']),
      title_text: pick(['', null, 'a', 'Ä', 'b', 'éa', 'z']),
      price_number: pick([null, 1, 2]),
      stage_categories: pick([[], [31], [32, 31], [33]]),
      due_date: pick([null, '2031-01-01', '2031-01-02']),
    })
  const orderBy = () =>
    Array.from({ length: below(4) }, () => ({
      elementId: pick([1, 2, 3, 5]),
      direction: pick(['asc', 'desc'] as const),
    }))
  return { below, entry, orderBy }
}

test.each([1, 2, 3])(
  'a kept result equals one that is sorted anew, by the values that every view can sort by (seed %i)',
  seed => {
    const { below, entry, orderBy } = makeModel(seed)
    const isWanted = ({ price_number }: { price_number?: unknown }) => price_number !== 2
    const criteria = orderBy()
    const entries = new Map<number, ListEntry>()
    const kept = keepEntries(entries.values(), compileOrder(criteria, { listElements }), isWanted as never)

    const { functions, directions } = getListEntrySortingHandler({ orderBy: criteria, listElements })
    const sortAnew = () => {
      const held = [...entries.values()].filter(isWanted as never).sort((a, b) => Number(a.id) - Number(b.id))
      return localeAwareOrderBy(held, functions.length ? functions : 'id', directions, 'en')
    }
    // The list grows to thousands of entries, then shrinks.
    for (let step = 0; step < 300; step++) {
      const ids = new Set(Array.from({ length: below(3) ? 60 : 1 }, () => below(4000)))
      const changes = [...ids].map(id => {
        const before = entries.get(id)
        const after = below(10) < (step < 200 ? 9 : 1) ? entry(id) : undefined
        if (after) entries.set(id, after)
        else entries.delete(id)
        return { before, after }
      })
      kept.change(changes)
      if (step % 20 === 0) expect(idsOf(kept.slice())).toEqual(idsOf(sortAnew()))
    }
    const sorted = sortAnew()
    expect(kept.length).toBe(sorted.length)
    for (const from of [0, 1, 499, 500, 777])
      expect(idsOf(kept.slice(from, from + 60))).toEqual(idsOf(sorted.slice(from, from + 60)))

    for (const before of sorted) kept.change([{ before }])
    kept.change([{ after: anEntry(1, {}) }])
    expect(kept.slice()).toEqual([anEntry(1, {})])
    expect(() => kept.change([{ before: anEntry(2, {}) }])).toThrow('is not where it was')
  },
)

test('a field names its main value', () => {
  expect(
    [listElements[2], listElements[6]].map(listElement =>
      getPrimaryColumn({ listElement: listElement as ListElement }),
    ),
  ).toEqual(['due_date', 'created_at'])
})

test('moving a part of some items leaves the others in their places, and nothing comes back', () => {
  expect(reorderPart(['a', 'b', 'c', 'd', 'e'], ['d', 'gone', 'b'])).toEqual(['a', 'd', 'c', 'b', 'e'])
})

test.each(Object.values(languages))('texts stand as $name has them', ({ key, dateLocale }) => {
  const { below, pick } = makeRandom(5)
  // The same beginnings again and again, letters with accents in one piece and in two, other scripts, marks that others
  // leave out.
  const pieces = [
    'a',
    'n',
    'n\u0303',
    'o',
    'z',
    '0',
    '9',
    ' ',
    '-',
    '.',
    'é',
    'ñ',
    'ß',
    'ch',
    'll',
    'й',
    'я',
    '字',
    'あ',
    '가',
    '\u0301',
    '\u00ad',
    'plain text',
  ]
  const texts = Array.from({ length: 1500 }, () =>
    Array.from({ length: below(8) }, () => pick(pieces)).join(''),
  ).filter(Boolean)
  const { compare } = new Intl.Collator(dateLocale)
  const sorted = compileOrder(
    { elementId: 1, direction: 'asc' },
    { listElements, currentUser: { settings: { language: key } } },
  ).sort(texts.map((title_text, id) => anEntry(id, { title_text })))
  const places = texts.map((_, id) => id).sort((one, other) => compare(texts[one] as string, texts[other] as string))
  expect(idsOf(sorted)).toEqual(places)
})
