/*
 * Checks what an entry makes of the values it is given when it is created, repeated, copied, moved
 * or updated, and when files come and go. Most tests open data of their own, act on it through the
 * exported functions and look at the entry that comes back, mostly with `toMatchObject`, which
 * leaves further properties open. The last parts need no such data: values from outside are
 * checked against the fields, and a new entry is cut down to what is sent. The polyfill is
 * imported first because loading it sets the global `Temporal`.
 */
import 'temporal-polyfill/global'
import { describe, expect, test, vi } from 'vitest'
import type { EntryValues, ListEntry } from '#contract/entries'
import type { StoredFile } from '#contract/files'
import type { ListElement } from '#contract/lists'
import { checkEntryValues } from './check-values'
import { copyEntries, moveEntriesToList } from './copy'
import { createEntry, type GivenEntry, repeatEntry } from './create'
import { addFilesToEntry, removeFileFromEntry, updateFileOfEntry } from './files'
import { reduceListEntryCreateOptionsToDatabaseRelevantData } from './sent-values'
import { aField, aList, openData, taskFields } from './testing'
import { updateEntry } from './update'

const listId = 1
/**
 * A field's uuid is the beginning of its value names: `box` gives `box_checked`. `owner` names
 * person 1 by default and also assigns the creator, `lead` has room for one person, and `clients`
 * looks for its references in list 2.
 */
const elements: readonly ListElement[] = [
  ...taskFields,
  aField('Textfield', 'notes'),
  aField('Files', 'files'),
  aField('Checkbox', 'box', { businessData: { checked: true } }),
  aField('Date', 'start', { businessData: { date: 'now', hasTime: false } }),
  aField('Persons', 'owner', { businessData: { persons: [1] }, elementData: { assignToEntryCreator: true } }),
  aField('Persons', 'lead', { elementData: { multiple: false } }),
  aField('References', 'clients', { elementData: { childList: { id: 2 } } }),
]
/**
 * List 2 has to exist here, since `clients` points to it and one test creates an entry there.
 */
const open = () => openData({ lists: [aList(), aList({ id: 2, resourceType: 'database' })], elements })

test('a new entry has what its fields give it, and nothing that only the server gives', () => {
  const data = open()
  // Half an hour before midnight in UTC, so a day cut from this text would be the 3rd and miss the
  // expected date.
  data.now = '2031-03-03T23:30:00.000Z'
  // Mixes a person's values with names they have no say in. `box_checked: null` is a given value,
  // too: it has to win over the field's default `true`.
  const given = {
    id: 5,
    displayString: 'Forged',
    deprecated_at: data.now,
    title_text: 'Call',
    box_checked: null,
    gone_text: 'x',
    updated_by: 9,
  }
  expect(createEntry(data, { listId, uuid: 'a', values: given as GivenEntry })).toMatchObject({
    uuid: 'a',
    listId,
    displayString: 'Call',
    title_searchText: 'Call',
    box_checked: null,
    // Already the next day where the person lives.
    start_date: '2031-03-04',
    owner_persons: [1],
    owner_persons_sort: [{ displayname: 'Mara' }],
    sortOrder: 1,
    created_at: data.now,
    created_by: 1,
    updated_by_displayname: 'Mara',
    deprecated_at: null,
  })
  // What was made without a connection has the day on which it was made, not that on which it arrives.
  const late = { title_text: 'Note', created_at: '2031-02-25T12:00:00.000Z' }
  // `data.now` still stands at 3 March, so the 25th can come from the given `created_at` alone.
  expect(createEntry(data, { listId, uuid: 'late', values: late })).toMatchObject({ start_date: '2031-02-25' })
  expect(Object.keys(data.all().get('a') as ListEntry)).not.toEqual(expect.arrayContaining(['id', 'gone_text']))
  // The uuid `a` is taken since the first call, and a second entry with it is refused, not merged
  // or written over.
  expect(() => createEntry(data, { listId, uuid: 'a', values: {} })).toThrow(
    expect.objectContaining({ key: 'RESOURCE_ALREADY_EXISTS' }),
  )
})

test('whoever creates an entry is assigned to it, not who copies, moves or finishes it; one person stays one', () => {
  // The fields differ in `multiple` and in their list, so that one helper covers both the source
  // and the target of the move.
  const assigns = (uuid: string, multiple: boolean, of = listId) =>
    aField('Persons', uuid, { listId: of, elementData: { assignToEntryCreator: true, multiple } })
  const data = openData({
    lists: [aList(), aList({ id: 2 })],
    elements: [assigns('who', true), assigns('lead', false), assigns('who2', true, 2)],
    people: [1, 2].map(id => ({ id, displayname: `${id}`, initials: '' })),
  })
  const held = (entry: ListEntry | undefined) => [entry?.who_persons, entry?.lead_persons]
  const values = { who_persons: [2], lead_persons: [2] }
  // Person 1 creates. Where several fit they are added behind the given one, `[2, 1]`; a single
  // place that is already given stays `[2]`. Were 1 added there as well, a cut to the last person
  // as in `holdOnePerson` would leave `[1]`.
  expect(held(createEntry(data, { listId, uuid: 'created', values }))).toEqual([[2, 1], [2]])
  expect(held(createEntry(data, { listId, uuid: 'empty', values: {} }))).toEqual([[1], [1]])
  // The same values as for `created`, but nobody is added. The copy and the move below start from
  // this entry.
  expect(held(repeatEntry(data, { listId, uuid: 'next', values }))).toEqual([[2], [2]])
  expect(held(copyEntries(data, { listId, listEntryUuids: ['next'] })[0])).toEqual([[2], [2]])
  // The lists have fields with different uuids, so the value changes its name from `who_persons`
  // to `who2_persons`. Person 1 stays out although `who2` assigns creators.
  const [moved] = moveEntriesToList(data, { listId, listEntryUuids: ['next'], targetListId: 2 })
  expect(moved).toMatchObject({ who2_persons: [2] })
})

// Arrays must match in length, so `[{ name: 'Doing' }]` also shows that category 9 is left out,
// while an unknown person remains under a general name. The date rows fit a zone two hours ahead
// of UTC: 22:30 on 1 May is 00:30 on 2 May there, and 1 May begins at 22:00 UTC on 30 April.
test.each<[string, EntryValues, object]>([
  ['a title', { title_text: 'abc', title_textType: 'plain' }, { displayString: 'abc', title_searchText: 'abc' }],
  ['a formatted title', { title_text: '<p>a &lt;b&gt;</p>', title_textType: 'html' }, { displayString: 'a <b>' }],
  [
    'a formatted text',
    { notes_text: '<p>Two&nbsp;<b>words</b> &amp; more</p>', notes_textType: 'html' },
    { notes_searchText: 'Two words & more' },
  ],
  [
    'people, one of them unknown',
    { people_persons: [1, 2] },
    { people_persons_sort: [{ displayname: 'Mara' }, { id: 2, displayname: 'User not cached' }] },
  ],
  ['a stage, and one that is gone', { stage_categories: [2, 9] }, { stage_categories_sort: [{ name: 'Doing' }] }],
  [
    'somebody who is named twice',
    { people_persons: [1, 1] },
    { people_persons: [1], people_persons_sort: [{ displayname: 'Mara' }] },
  ],
  ['two people for one place', { lead_persons: [1, 2] }, { lead_persons: [2], lead_persons_sort: [{ id: 2 }] }],
  [
    'references, one of them to nobody',
    { clients_references: ['x', 'y'] },
    { clients_references_sort: [{ displayString: 'X' }, { uuid: 'y', listId: 2, ACCESS_DENIED: true }] },
  ],
  [
    'a moment where a day is meant',
    { due_date: '2031-05-01T22:30:00.000Z', due_hasTime: false },
    { due_date: '2031-05-02' },
  ],
  [
    'a day where a moment is meant',
    { due_date: '2031-05-01', due_hasTime: true },
    { due_date: '2031-04-30T22:00:00.000Z' },
  ],
  [
    'other dependencies',
    { dep_references: ['x'], dep_tags: { x: { lag: '1 d' }, gone: {} } },
    { dep_tags: { x: { lag: '1 d' } } },
  ],
  [
    'values that are worked out',
    { title_searchText: 'x', sub_path: '9', sub_parents: ['x'] },
    { title_searchText: '', sub_path: '00000001', sub_parents: [] },
  ],
])('follows from %s', (_case, values, expected) => {
  const data = open()
  createEntry(data, { listId: 2, uuid: 'x', values: {} })
  // Gives `x` its title directly, for the row with references to find. No entry `y` is made, hence
  // `ACCESS_DENIED`.
  data.put({ ...(data.all(2).get('x') as ListEntry), displayString: 'X' })
  // Starts without given values, so what a row expects follows from its update.
  createEntry(data, { listId, uuid: 'a', values: {} })
  expect(updateEntry(data, { listId, uuid: 'a', values })).toMatchObject(expected)
})

test('an entry knows its files, also after the last one went', () => {
  const data = open()
  createEntry(data, { listId, uuid: 'a', values: {} })
  const where = { listId, uuid: 'a', elementUuid: 'files' }
  const aFile = (id: number) => ({ id, fileName: `${id}.png` }) as StoredFile
  const plan = aFile(7)
  const photo = aFile(8)
  addFilesToEntry(data, { ...where, files: [plan] })
  updateFileOfEntry(data, { ...where, fileId: 7, updateParams: { fileName: 'plan.png' } })
  // File 7 comes a second time under its old name. It is not doubled, and the renamed record that
  // the entry already holds wins over the arriving one.
  expect(addFilesToEntry(data, { ...where, files: [plan, photo] })).toMatchObject({
    files_files: [7, 8],
    files_filesData: [{ fileName: 'plan.png' }, { id: 8 }],
  })
  // Changing the ids is enough: the record of 7 goes with its id.
  expect(updateEntry(data, { listId, uuid: 'a', values: { files_files: [8] } })).toMatchObject({
    files_filesData: [photo],
  })
  expect(removeFileFromEntry(data, { ...where, fileId: 8 })).toMatchObject({ files_files: [], files_filesData: [] })
})

describe('values from outside', () => {
  const fields = Object.fromEntries(elements.map(element => [element.uuid, element]))
  // The check returns the names of wrong values, so an empty array means that they pass.
  test.each<[string, object]>([
    [
      'of the right form',
      {
        title_text: 'x',
        due_date: '2031-02-28',
        due_endDate: '2031-03-01T08:00:00Z',
        people_persons: [1],
        stage_categories: [1],
        sub_connected: true,
        dep_tags: {},
      },
    ],
    ['that are cleared', { title_text: null, due_date: null, people_persons: null }],
    [
      'that come with a new entry',
      {
        uuid: 'a',
        sortOrder: '1.5',
        created_at: '2031-03-03T12:00:00.000Z',
        people_persons_sort: [],
        checklists: [{ uuid: 'c', name: '', items: [] }],
      },
    ],
  ])('%s pass', (_case, values) => expect(checkEntryValues(values, fields)).toEqual([]))

  test('are named where they are wrong', () => {
    // 30 February has the right form but is no day. `toString_text` is here because a plain object
    // such as `fields` inherits a `toString`, which must not count as a field.
    const wrong = {
      gone_text: 'x',
      title_link: 'x',
      toString_text: 'x',
      title_text: 5,
      due_date: '2031-02-30',
      due_endDate: '3/4/2031',
      people_persons: ['1'],
      stage_categories: 3,
      dep_tags: [],
      sortOrder: 'first',
      checklists: [{ items: 'x' }],
      __proto__x: 1,
    }
    expect(checkEntryValues(wrong, fields)).toEqual(Object.keys(wrong))
    // Every id has the right type; the length alone is wrong.
    const millions = { people_persons: Array<number>(1_000_000).fill(1) }
    expect(checkEntryValues(millions, fields), 'more people than a list could show').toEqual(['people_persons'])
    expect(checkEntryValues({ stage_categories: [1, 99] }, fields), 'a category that the field never had').toEqual([
      'stage_categories',
    ])
  })
})

test('sends of a new entry what the server stores', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  // Derived values differ: `title_searchText` and `people_persons_sort` are sent,
  // `files_filesData` below is not.
  const sent = {
    uuid: 'a',
    created_at: 'then',
    sortOrder: 2,
    title_text: 'x',
    title_searchText: 'x',
    people_persons_sort: [],
  }
  const kept = {
    id: 5,
    listId: 1,
    displayString: 'x',
    updated_at: 'then',
    created_by: 1,
    files_filesData: [],
    gone_text: 'x',
  }
  expect(reduceListEntryCreateOptionsToDatabaseRelevantData({ ...sent, ...kept } as never, elements)).toEqual(sent)
  // Seven names are dropped, yet there is one warning.
  expect(warn).toHaveBeenCalledOnce()
})
