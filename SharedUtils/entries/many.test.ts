/** Changes of many entries at once: which ones are meant, new values in bulk, duplicates, and moves to other lists. */
import 'temporal-polyfill/global'
import { describe, expect, test } from 'vitest'
import type { EntryValues } from '#contract/entries'
import type { ListElement } from '#contract/lists'
import { adjustDates } from './adjust-dates'
import { changeValuesOfEntries } from './bulk'
import { copyEntries, type MoveToList, moveEntriesToList } from './copy'
import { createEntry, createSubentries } from './create'
import { compareOrder } from './reorder'
import { areAffectedListEntriesCached, type EntrySelection, getAffectedListEntryUuids } from './selection'
import { aField, aList, anEntry, openData, type TestData, taskFields } from './testing'
import { updateEntry } from './update'

/**
 * Some helpers further down take a parameter of the same name, which hides this one inside them.
 */
const listId = 1
/**
 * Ids follow the position, from 1. The filter in the first table names its field by id 2, so it
 * relies on the order of `taskFields`: putting another field in front would make it ask a
 * different one.
 */
const numbered = (elements: readonly ListElement[]) => elements.map((element, index) => ({ ...element, id: index + 1 }))

// Entries that are only named are not looked up: `x` comes back though there is none. With a
// filter the answer follows the list and not the order of the names, so `c, a, b` gives `a, c`.
// Null means that the answer can't be known from what is held here, which differs from an empty
// array.
test.each<[string, Omit<EntrySelection, 'listId'>, string[] | null]>([
  ['named entries, known or not', { listEntryUuids: ['c', 'x'] }, ['c', 'x']],
  [
    'named entries that match',
    { listEntryUuids: ['c', 'a', 'b'], filter: { AND: { TERMS: [{ elementId: 2, filterCategories: [2] }] } } },
    ['a', 'c'],
  ],
  ['all but the named ones', { listEntryUuids: ['a'], invert: true }, ['b', 'c']],
  [
    'all that an action is for',
    { listEntryUuids: [], invert: true, isCandidate: entry => entry.uuid !== 'b' },
    ['a', 'c'],
  ],
  ['nobody knows whom without the rest of the list', { listEntryUuids: [], invert: true, isListComplete: false }, null],
])('means %s', (_case, selection, expected) => {
  const data = openData({ elements: numbered(taskFields) })
  // The filter row lives on these stages: `a` and `c` carry 2 and match, `b` carries 1 and drops
  // out although it is named.
  for (const [uuid, stage] of Object.entries({ a: 2, b: 1, c: 2 }))
    createEntry(data, { listId, uuid, values: { stage_categories: [stage] } })
  expect(getAffectedListEntryUuids(data, { listId, ...selection })).toEqual(expected)
  // Both functions have to agree: whoever is told that the entries are there must not get null
  // from the other one.
  expect(areAffectedListEntriesCached(data, { listId, ...selection })).toBe(expected !== null)
})

describe('in bulk', () => {
  // `pieces` takes whole numbers only, and `owner` has room for one person, so adding somebody
  // there puts them in place of the one before. The cast lets a format stand with nothing but its
  // name.
  const elements = numbered([
    ...taskFields,
    aField('Number', 'size'),
    aField('Number', 'pieces', { elementData: { format: { name: 'integer' } } as never }),
    aField('Link', 'link'),
    aField('Checkbox', 'box'),
    aField('Persons', 'owner', { elementData: { multiple: false } }),
  ])
  // The change names its field by id, the tables by uuid. The cast hides an undefined, so a name
  // in the tables has to be one of the fields above.
  const idOf = (uuid: string) => elements.find(element => element.uuid === uuid)?.id as number

  // Columns after the title: field, held values, value, replacement, expected values. `$&` must
  // arrive as typed, though `String.replace` would read it as the match. Plain floats would give
  // 2.3000000000000003 for 2.2 + 0.1. Days count in the person's time zone: 22:30 UTC on 1 May is
  // already 2 May there, so 08:00 UTC moves to the 2nd. From March to June the clock time stays,
  // hence 08:00 UTC becomes 07:00.
  test.each<[string, string, string, EntryValues, unknown, unknown, EntryValues]>([
    [
      'add',
      'a word',
      'title',
      { title_text: 'Fix' },
      'soon',
      undefined,
      { title_text: 'Fix soon', displayString: 'Fix soon' } as EntryValues,
    ],
    ['remove', 'a word', 'title', { title_text: 'Fix soon' }, 'soon', undefined, { title_text: 'Fix' }],
    ['replace', 'parts of a text', 'title', { title_text: 'a.b.c' }, '.', '$&', { title_text: 'a$&b$&c' }],
    ['replace', 'an empty text', 'title', { title_text: '' }, '', 'Untitled', { title_text: 'Untitled' }],
    [
      'replace',
      'words without touching markup',
      'title',
      { title_text: '<p>A <b>p</b> &amp; q</p>', title_textType: 'html' },
      'p',
      'x<y',
      { title_text: '<p>A <b>x&lt;y</b> &amp; q</p>', title_textType: 'html' },
    ],
    [
      'add',
      'a paragraph to a text with markup',
      'title',
      { title_text: '<p>A</p>', title_textType: 'html' },
      'b & c',
      undefined,
      { title_text: '<p>A</p><p>b &amp; c</p>' },
    ],
    [
      'set',
      'a plain text in place of markup',
      'title',
      { title_text: '<p>A</p>', title_textType: 'html' },
      'a < b',
      undefined,
      { title_text: 'a < b', title_textType: 'plain' },
    ],
    [
      'add',
      'to a link',
      'link',
      { link_link: 'https://a.example' },
      '/b',
      undefined,
      { link_link: 'https://a.example/b' },
    ],
    ['add', 'to a number', 'size', { size_number: 2 }, '0.5', undefined, { size_number: 2.5 }],
    ['add', 'to a price, as people know it', 'size', { size_number: 2.2 }, 0.1, undefined, { size_number: 2.3 }],
    ['remove', 'all but a small rest', 'size', { size_number: 100.1 }, 100, undefined, { size_number: 0.1 }],
    ['set', 'what is whole', 'pieces', { pieces_number: 1 }, -2.5, undefined, { pieces_number: -2 }],
    ['remove', 'from no number', 'size', {}, 1, undefined, { size_number: null }],
    ['add', 'a person', 'people', { people_persons: [2] }, [1, 2], undefined, { people_persons: [2, 1] }],
    ['add', 'a person where one fits', 'owner', { owner_persons: [2] }, [1], undefined, { owner_persons: [1] }],
    ['replace', 'a label', 'stage', { stage_categories: [1, 2] }, [1], [3], { stage_categories: [2, 3] }],
    ['replace', 'a label that is not there', 'stage', { stage_categories: [2] }, [1], [3], { stage_categories: [2] }],
    ['replace', 'a flag', 'box', {}, false, true, { box_checked: true }],
    [
      'set',
      'another day at the same time',
      'due',
      { due_date: '2031-05-01T08:00:00.000Z', due_hasTime: true },
      '2031-05-01T22:30:00.000Z',
      null,
      { due_date: '2031-05-02T08:00:00.000Z', due_hasTime: true },
    ],
    [
      'set',
      'no day',
      'due',
      { due_date: '2031-05-01T08:00:00.000Z', due_endDate: '2031-05-01T09:00:00.000Z', due_hasTime: true },
      null,
      null,
      { due_date: null, due_endDate: null, due_hasTime: false },
    ],
    [
      'replace',
      'a day and not its times, also across a clock change',
      'due',
      { due_date: '2031-03-20T08:00:00.000Z', due_endDate: '2031-03-20T10:30:00.000Z', due_hasTime: true },
      '2031-03-20',
      '2031-06-12',
      { due_date: '2031-06-12T07:00:00.000Z', due_endDate: '2031-06-12T09:30:00.000Z', due_hasTime: true },
    ],
  ])('%s %s', (bulkAction, _what, field, values, value, replaceWith, expected) => {
    const data = openData({ elements })
    // Kept for the comparison by identity below. This works because a change puts a new object in
    // place of the old one: if the same object is still held, nothing was written, as when label 1
    // is to be replaced where only 2 is set.
    const before = createEntry(data, { listId, uuid: 'a', values })
    // `gone` has no entry. It must neither throw nor show up in the answer.
    const changed = changeValuesOfEntries(data, {
      listId,
      listEntryUuids: ['a', 'gone'],
      listElementId: idOf(field),
      bulkAction,
      value,
      replaceWith,
    })
    // A partial match: values that a row doesn't list, such as the display string, may stand
    // beside the expected ones.
    expect(data.all().get('a')).toMatchObject(expected)
    // Who keeps its value is not written.
    expect(changed).toEqual(data.all().get('a') === before ? [] : [data.all().get('a')])
  })

  test('refuses what a field does not offer, and values that can’t be read', () => {
    // No entry is named, so the refusal has to come from the field, the action and the value
    // themselves, before any entry is looked at. The result is a function, because `toThrow` has
    // to make the call itself.
    const change = (field: string, bulkAction: string, value?: unknown) => () =>
      changeValuesOfEntries(openData({ elements }), {
        listId,
        listEntryUuids: [],
        listElementId: idOf(field),
        bulkAction,
        value,
      })
    // `constructor` is a name that every plain object inherits. An action looked up by name in an
    // object would find it, so only the object's own actions may count.
    const notOffered = [change('due', 'add'), change('dep', 'set'), change('title', 'constructor')]
    // Nothing is guessed from a value of the wrong shape: a number with separators for thousands,
    // an object in place of text, objects in place of label ids, or a word in place of a flag.
    const unreadable = [
      ...[change('size', 'set', 'abc'), change('size', 'add', '1.234,5'), change('due', 'set', 'soon')],
      ...[change('title', 'set', { text: 'a' }), change('stage', 'set', [{ id: 1 }]), change('box', 'set', 'no')],
    ]
    for (const refused of [...notOffered, ...unreadable]) {
      expect(refused).toThrow(expect.objectContaining({ key: 'API_VALIDATION_FAILED' }))
    }
  })
})

test('tasks that follow each other move once each, in whatever order they stand', () => {
  const uuids = Array.from({ length: 30 }, (_, index) => `task ${index}`)
  // Each task waits for the next one in the array, and the last for none, as its slice is empty.
  // Those that wait thus stand before what they wait for, the worst order for a single pass from
  // the front.
  const entries = uuids.map((uuid, index) =>
    anEntry(uuid, { due_date: '2031-03-01', due_hasTime: false, dep_references: uuids.slice(index + 1, index + 2) }),
  )
  const data = openData({ entries })
  adjustDates(data, { listId, elements: taskFields, dateElementAllId: 'due', dependencyElementAllId: 'dep' })
  // Dates grow from the end of the chain: task 29 stays on the 1st, task 28 goes to the 2nd, and
  // task 0 ends on the 30th.
  expect(uuids.map(uuid => data.all().get(uuid)?.due_date)).toEqual(
    uuids.map((_, index) => `2031-03-${String(30 - index).padStart(2, '0')}`),
  )
  // One write for each task but the last, which needn't move. Pushing tasks on day by day would
  // reach the same dates with many more writes.
  expect(data.countWrites()).toBe(29)
})

// Days in March. `b` waits for `a` on the 8th and goes from the 1st to the 9th, eight days. With
// the option on, `b1` and `b2` shift by the same eight days, to the 9th and 10th, which pushes
// `after` to the 11th. With it off they stay, and so does `after`. `sum` waits for its own
// subentry: `sum1` must not go along, or it would push `sum` on again.
test.each([
  [true, { a: '08', b: '09', b1: '09', b2: '10', after: '11', sum: '06', sum1: '05' }],
  [false, { a: '08', b: '09', b1: '01', b2: '02', after: '03', sum: '06', sum1: '05' }],
])('what lies below a late phase goes along: %s', (autoAdjustDatesOfSubentries, expected) => {
  // The tree values come last, so only entries that lie in a tree need to name them.
  const on = (uuid: string, day: string, dep_references: string[] = [], tree: EntryValues = {}) =>
    anEntry(uuid, { due_date: `2031-03-${day}`, due_hasTime: false, dep_references, ...tree })
  // The tree is written on both sides, `sub_references` above and `sub_parents` below, since these
  // entries are put in as they are and no rule fills in the other side.
  const data = openData({
    entries: [
      on('after', '03', ['b2']),
      on('b2', '02', ['b1'], { sub_parents: ['b'] }),
      on('b1', '01', [], { sub_parents: ['b'] }),
      on('b', '01', ['a'], { sub_references: ['b1', 'b2'] }),
      on('a', '08'),
      on('sum', '02', ['sum1'], { sub_references: ['sum1'] }),
      on('sum1', '05', [], { sub_parents: ['sum'] }),
    ],
  })
  // At most five entries get another day: `b`, `b1`, `b2`, `after` and `sum`. The eight calls
  // below therefore go on after the dates have settled.
  const fields = { elements: taskFields, dateElementAllId: 'due', dependencyElementAllId: 'dep' }
  // In small steps, as in a long list. Once more changes nothing.
  for (let step = 0; step < 8; step++)
    adjustDates(data, { listId, ...fields, options: { autoAdjustDatesOfSubentries }, max: 1 })
  // The last two characters are the day only because these dates carry no time.
  const days = Object.keys(expected).map(uuid => [uuid, data.all().get(uuid)?.due_date?.slice(-2)])
  expect(Object.fromEntries(days)).toEqual(expected)
})

/**
 * Draws the tree as one line, in the order of the paths and without archived entries.
 * `sub_parents` holds the whole chain upwards, so its length is the depth: `a -b --c -d` means
 * that `c` lies below `b`, and `b` and `d` below `a`.
 */
const titlesOf = (data: TestData, list = listId) =>
  [...data.all(list).values()]
    .filter(entry => !entry.deprecated_at)
    .sort((entry, other) => ((entry.sub_path ?? '') < (other.sub_path ?? '') ? -1 : 1))
    .map(entry => '-'.repeat(entry.sub_parents?.length ?? 0) + entry.displayString)
    .join(' ')

test('a duplicate stands behind its original, with copies of all that lies below', () => {
  const data = openData()
  for (const uuid of ['a', 'z']) createEntry(data, { listId, uuid, values: { title_text: uuid, sortOrder: 'highest' } })
  // Only the middle one gets depth 2, so `c` lies below `b`, while `d` is back directly below `a`.
  const subentryWrappers = ['b', 'c', 'd'].map((uuid, index) => ({
    entry: { uuid, title_text: uuid },
    targetDepth: index === 1 ? 2 : 1,
  }))
  createSubentries(data, { listId, uuid: 'a', listElementUuid: 'sub', subentryWrappers })
  // One awaited entry lies inside the tree that is copied, the other outside. The tag is kept
  // under the uuid of the awaited one, so it has to change its key along with the reference.
  updateEntry(data, { listId, uuid: 'd', values: { dep_references: ['b', 'z'], dep_tags: { b: { lag: '1 d' } } } })

  data.now = '2031-03-03T12:00:01.000Z'
  // Uuids that count up show in which order copies are made: `0` is `a`, `1` is `b`, `2` is `d`
  // and `3` is `c`.
  let count = 0
  const makeUuid = () => `${count++}`
  // `c` is named and also lies below `a`. It is still copied once only, at its place in the copied
  // tree.
  expect(
    copyEntries(data, { listId, listEntryUuids: ['c', 'a'], makeUuid }).map(({ displayString }) => displayString),
  ).toEqual(['a', 'b', 'd', 'c'])
  expect(titlesOf(data)).toBe('a -b --c -d a -b --c -d z')
  // Roots have an order of their own beside the path. Both must put the copy between its original
  // and `z`.
  expect(
    [...data.all().values()]
      .filter(({ sub_parents }) => !sub_parents?.length)
      .sort(compareOrder)
      .map(({ displayString }) => displayString),
  ).toEqual(['a', 'a', 'z'])
  // What was copied along is meant among the copies.
  expect(data.all().get('2')).toMatchObject({
    displayString: 'd',
    dep_references: ['1', 'z'],
    dep_tags: { 1: { lag: '1 d' } },
  })

  // A subentry's copy stays below the same parent, right behind the original and all that lies
  // below it, here before `d`.
  copyEntries(data, { listId, listEntryUuids: ['b'], makeUuid })
  expect(titlesOf(data)).toBe('a -b --c -b --c -d a -b --c -d z')
})

describe('to another list', () => {
  // Ids start at ten times the number of names: with two names, `DOING` gets 20 and `Other` 21.
  // They differ from those in the first list, so a label can't pass by its id.
  const categories = (...names: string[]) => ({
    predefinedCategories: names.map((name, index) => ({
      id: names.length * 10 + index,
      uuid: name,
      name,
      colorHex: '',
    })),
  })
  // There is no field for the notes. The label field has `Other` as its default, which tells a
  // label left empty by the move from one filled in by default.
  const there = [
    aField('Textfield', 'name', { listId: 2, isPrimary: true }),
    aField('Date', 'day', { listId: 2 }),
    aField('Categories', 'label', {
      listId: 2,
      elementData: categories('DOING', 'Other'),
      businessData: { categories: [21] },
    }),
    aField('Subentries', 'sub', { listId: 2 }),
  ]
  function open(): TestData {
    const data = openData({
      lists: [aList(), aList({ id: 2, resourceType: 'database' })],
      elements: [...taskFields, aField('Textfield', 'notes'), ...there],
    })
    // Of the two stages only one has a counterpart in the other list, so `[2, 3]` arrives as
    // `[20]`.
    const values = {
      title_text: 'Call',
      notes_text: 'x',
      due_date: '2031-05-01',
      due_endDate: '2031-05-03',
      stage_categories: [2, 3],
      sortOrder: 7,
    }
    createEntry(data, { listId, uuid: 'a', values })
    // Created later but with the lower number, so the expected `y` before `x` shows that the order
    // counts and not the time of creation or the order of the names.
    createEntry(data, { listId, uuid: 'b', values: { title_text: 'Ask', stage_categories: [3], sortOrder: 5 } })
    return data
  }
  const move = { listId, listEntryUuids: ['a', 'b'], targetListId: 2, listEntryUuidMap: { a: 'x', b: 'y' } }

  test('entries take along what has a field there, and stand behind those that are there', () => {
    const data = open()
    // Has the same number as `a`. Had the numbers been carried over, `y` with 5 would stand in
    // front of it.
    createEntry(data, { listId: 2, uuid: 'there', values: { sortOrder: 7 } })
    const moved = moveEntriesToList(data, { ...move, deprecateSourceEntries: true })
    expect([...data.all(2).values()].toSorted(compareOrder).map(({ uuid }) => uuid)).toEqual(['there', 'y', 'x'])
    expect(moved).toMatchObject([
      { uuid: 'y', displayString: 'Ask', label_categories: [] },
      {
        uuid: 'x',
        displayString: 'Call',
        day_date: '2031-05-01',
        day_endDate: '2031-05-03',
        label_categories: [20],
        originProvider: 'tavrik',
        originData: { uuid: 'a', listName: 'Tasks', isListEntryDeprecated: true },
      },
    ])
    // The originals are archived and not removed, and the helper leaves archived entries out.
    expect(titlesOf(data)).toBe('')
  })

  test('subentries go along where there is a field for them, and else stay by themselves', () => {
    // Only the uuid of the uppermost entry is given, ending in 1. Those of its subentries are
    // counted on from it, 2 and 3, which needs real uuids in place of short names.
    const uuidOf = (last: number) => `00000000-0000-4000-8000-${String(last).padStart(12, '0')}`
    // With null the subentries have nowhere to go: `Dial` moves up to be a root in the old list
    // and keeps `Wait` below it.
    for (const [sub, there, here] of [
      ['sub', 'Call -Dial --Wait', 'Ask'],
      [null, 'Call', 'Ask Dial -Wait'],
    ] as const) {
      const data = open()
      const subentryWrappers = ['Dial', 'Wait'].map((title, index) => ({
        entry: { uuid: title, title_text: title },
        targetDepth: index + 1,
      }))
      createSubentries(data, { listId, uuid: 'a', listElementUuid: 'sub', subentryWrappers })
      moveEntriesToList(data, {
        listId,
        listEntryUuids: ['a'],
        targetListId: 2,
        listEntryUuidMap: { a: uuidOf(1) },
        suggestionsMap: { title: 'name', sub },
        deprecateSourceEntries: true,
      })
      expect([titlesOf(data, 2), titlesOf(data)]).toEqual([there, here])
      if (sub) expect([...data.all(2).keys()]).toEqual([1, 2, 3].map(uuidOf))
    }
  })

  test('a person decides which field goes where, and copies leave the originals', () => {
    const data = open()
    // The answer follows the order in the list, so the second one is the copy of `a`. Its title
    // `x` is the text of the notes, not the uuid. Once a map is given, fields that it leaves out
    // are not matched by themselves: the day stays null.
    const [, copy] = moveEntriesToList(data, { ...move, suggestionsMap: { notes: 'name', title: null } })
    expect(copy).toMatchObject({ displayString: 'x', day_date: null })
    expect(titlesOf(data)).toBe('Call Ask')
  })

  test('an amount stays behind where another currency is meant, whichever field is named for it', () => {
    const amounts = (uuid: string, listId: number, code: string) =>
      aField('Number', uuid, {
        listId,
        elementData: { format: { name: 'currency' }, currencyFormat: { code } } as never,
      })
    // The field in dollars stands before the one in euros, so taking the first number field would
    // be noticed.
    const elements = [amounts('fee', 1, 'EUR'), amounts('usd', 2, 'USD'), amounts('eur', 2, 'EUR')]
    const lists = [aList(), aList({ id: 2, resourceType: 'database' })]
    // Without a map the euro field is found. Naming the dollar field leaves the amount behind
    // altogether: it isn't led on to the euro field instead.
    const moved = [undefined, { fee: 'usd' }, { fee: 'eur' }].map(suggestionsMap => {
      const data = openData({ lists, elements })
      createEntry(data, { listId, uuid: 'a', values: { fee_number: 5 } })
      const [copy] = moveEntriesToList(data, { ...move, listEntryUuids: ['a'], suggestionsMap })
      return [copy?.usd_number ?? null, copy?.eur_number ?? null]
    })
    expect(moved).toEqual([
      [null, 5],
      [null, null],
      [null, 5],
    ])
  })

  // The first column is both the title of the case and the part of the message that the error must
  // contain.
  test.each<[string, MoveToList['suggestionsMap']]>([
    ['duplicate targetUuid in suggestionsMap', { notes: 'name', title: 'name' }],
    ['could not find elements referenced by suggestionsMap', { notes: 'gone' }],
  ])('refuses a %s', (message, suggestionsMap) =>
    expect(() => moveEntriesToList(open(), { ...move, suggestionsMap })).toThrow(message),
  )
})

// With null, the field in the third list has no partner in the second one, so the job keeps its
// old field filled. With a partner the reference changes over, and the old field has to end up
// empty.
test.each([
  ['an invoice refers to a job on that moves to a duplicated list, which it knows nothing of', null, 'jobs'],
  ['an invoice refers to a moved job in its new list, where that has a field for it', 'newJobs', 'newJobs'],
])('%s', (_case, partner, expected) => {
  // Leads from the given list to list 2. `mirrorElementUUID` names the field there that shows the
  // same link from the other side.
  const invoicesOf = (listId: number, uuid: string, mirrorElementUUID: string | null) =>
    aField('References', uuid, {
      listId,
      elementData: { childListUUID: 'l2', childList: { id: 2 }, mirrorElementUUID },
    })
  // The way back, from list 2 to the given list. Its mirror has to name the field made above, or
  // the two are no pair.
  const jobsOf = (listId: number, uuid: string, mirrorElementUUID: string) =>
    aField('References', uuid, {
      listId: 2,
      elementData: { childListUUID: `l${listId}`, childList: { id: listId }, mirrorElementUUID },
    })
  const data = openData({
    lists: [aList(), aList({ id: 2 }), aList({ id: 3 })],
    elements: [
      aField('Textfield', 'title', { isPrimary: true }),
      invoicesOf(1, 'invoice', 'jobs'),
      aField('Textfield', 'name', { listId: 2, isPrimary: true }),
      jobsOf(1, 'jobs', 'invoice'),
      ...(partner ? [jobsOf(3, partner, 'newInvoice')] : []),
      aField('Textfield', 'newTitle', { listId: 3, isPrimary: true }),
      invoicesOf(3, 'newInvoice', partner),
    ],
    entries: [
      anEntry('menu', { title_text: 'menu', invoice_references: ['december'] }),
      anEntry('december', { listId: 2, name_text: 'december', jobs_references: ['menu'] }),
    ],
  })
  moveEntriesToList(data, { listId: 1, targetListId: 3, listEntryUuids: ['menu'], deprecateSourceEntries: true })
  const december = data.all(2).get('december')
  // Asks only which fields hold something and not what: no uuid map is given, so the test doesn't
  // know the uuid of the moved entry.
  const filled = ['jobs', 'newJobs'].filter(
    field => (december?.[`${field}_references`] as string[] | undefined)?.length,
  )
  expect(filled).toEqual([expected])
})
