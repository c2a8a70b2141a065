import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue } from '#client/core'
import type { OwnAccess } from '#contract/accesses'
import type { ListEntry } from '#contract/entries'
import type { List, ListElement } from '#contract/lists'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { TavrikError } from '#shared/errors/errors'
import { openTestPage } from '../../testing'
import { ReferencesElementControlRows } from './references-row'
import { makeEntrySearch } from './search-entries'

test('a cell whose entries stand in a list that the user does not see says so, instead of opening an empty dialog', async () => {
  const donor = aField('References', 'donor', { elementData: { childListUUID: 'Hidden' } }) as ListElement
  const elements = [aField('Textfield', 'title', { isPrimary: true }), donor]
  const list = aList() as List
  const { application, store } = await openTestPage({ lists: [list], elements, entries: [anEntry('Rice')] })
  const entry = await store.entry({ listId: 1, uuid: 'Rice' }).load()
  vi.spyOn(application.get('WorkspacesAndListsLiveCache'), 'getList').mockRejectedValue(new TavrikError('NOT_FOUND'))
  application
    .get('TavrikUiDialogService')
    .show('ElementControlDialog', { list, element: donor, entry })
    .catch(() => {})
  await expect
    .poll(() => document.querySelector('tavrik-ui-dialog')?.textContent)
    .toContain('You have no access to this')
})

test('whoever may only fill in the public form of a list is not offered its entries', async () => {
  const elementData = { childList: { id: 2 }, childListUUID: 'Members' }
  const guests = aField('References', 'guests', { elementData } as never) as ListElement
  const title = { ...aField('Textfield', 'title', { isPrimary: true }), listId: 2 } as ListElement
  const lists = [aList(), aList({ id: 2, uuid: 'Members', name: 'Members' })] as List[]
  const event = anEntry('Café evening')
  const { server, show } = await openTestPage({ lists, elements: [guests, title], entries: [event] })
  const row = show(
    <ReferencesElementControlRows
      element={guests}
      list$={ObservableValue(lists[0] as List)}
      entry$={ObservableValue(event)}
    />,
  )
  const countButtons = () => row.querySelectorAll('button').length
  await expect.poll(countButtons).toBe(1)
  await server.change(step => {
    const accesses = step.get('ACCESSES', {}) ?? []
    const isOfMembers = ({ resourceType, resourceId }: OwnAccess) => resourceType === 'List' && resourceId === 2
    const roleId = 'writeOnlyListUser'
    step.set(
      'ACCESSES',
      {},
      accesses.map(access => (isOfMembers(access) ? { ...access, roleId } : access)),
    )
  })
  await expect.poll(countButtons).toBe(0)
})

test('performances that are chosen tell their evenings: all of one play have one name', async () => {
  const elementData = { childList: { id: 2 }, childListUUID: 'Shows' }
  const shows = aField('References', 'shows', { elementData } as never) as ListElement
  const at = { listId: 2 }
  const elements = [
    ...[aField('Textfield', 'title', { isPrimary: true }), shows],
    ...[aField('Textfield', 'play', { isPrimary: true, ...at }), aField('Date', 'evening', at)],
  ] as ListElement[]
  const played = ['2031-01-08', '2031-01-15'].map(evening_date =>
    anEntry(evening_date, { ...at, displayString: 'The Broken Jug', evening_date } as Partial<ListEntry>),
  )
  const references = played.map(({ uuid }) => uuid)
  const ben = anEntry('Ben', { shows_references: references, shows_references_sort: played } as Partial<ListEntry>)
  const lists = [aList(), aList({ id: 2, uuid: 'Shows', name: 'Shows' })] as List[]
  const { application } = await openTestPage({ lists, elements, entries: [ben, ...played] })
  application
    .get('TavrikUiDialogService')
    .show('ElementControlDialog', { list: lists[0] as List, element: shows, entry: ben })
    .catch(() => {})
  const lines = () => [...document.querySelectorAll('.tavrik-entry-line')].map(line => line.textContent)
  await expect.poll(lines).toEqual([expect.stringContaining('Jan 8'), expect.stringContaining('Jan 15')])
})

test('an entry that somebody doesn’t see can’t be taken off another one by a slip', async () => {
  const elementData = { childList: { id: 2 }, childListUUID: 'Orders' }
  const orders = aField('References', 'orders', { elementData } as never) as ListElement
  const title = { ...aField('Textfield', 'title', { isPrimary: true }), listId: 2 } as ListElement
  const seen = anEntry('Seen', { listId: 2, displayString: 'Seen' } as Partial<ListEntry>)
  const book = anEntry('Book', { orders_references: ['Seen', 'Hidden'] } as Partial<ListEntry>)
  const lists = [aList(), aList({ id: 2, uuid: 'Orders', name: 'Orders' })] as List[]
  const { application, server } = await openTestPage({ lists, elements: [orders, title], entries: [book, seen] })
  server.answer('GET lists/:listAllId/entriesViaUUIDs', () => [seen])
  application
    .get('TavrikUiDialogService')
    .show('ElementControlDialog', { list: lists[0] as List, element: orders, entry: book })
    .catch(() => {})
  const lines = () => [...document.querySelectorAll('.tavrik-entry-line')]
  const removable = () => lines().map(line => line.querySelector('[aria-label^="Remove"]') !== null)
  await expect.poll(removable).toEqual([true, false])
})

test.each([
  ['a member', undefined],
  ['somebody who reads it by its public link', []],
])('%s finds entries of a list by what they type', async (_reader, workspaces) => {
  const elements = [aField('Textfield', 'title', { isPrimary: true })] as ListElement[]
  const entries = ['German A2', 'Spanish A1'].map(title => anEntry(title, { title_text: title, displayString: title }))
  const { scope } = await openTestPage({ lists: [aList() as List], elements, entries, workspaces })
  const search = makeEntrySearch(scope, {
    listId: 1,
    elements: Promise.resolve(elements),
    filter: null,
    excludedUUIDs: [],
    limit: 9,
  })
  expect((await search('german')).map(({ uuid }) => uuid)).toEqual(['German A2'])
})

test.each([
  ['ahorn', undefined, ['H01']],
  ['ahorn', ['street'], []],
  ['h0', undefined, ['H01', 'H02']],
])(
  'a guest who types “%s” finds entries by their other texts, but for hidden ones: %j',
  async (typed, hiddenUuids, found) => {
    const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Textfield', 'street')] as ListElement[]
    const entries = Object.entries({ H01: 'Ahornweg 3', H02: 'Weiherstraße 1' }).map(([title, street]) =>
      anEntry(title, { title_text: title, displayString: title, street_text: street } as Partial<ListEntry>),
    )
    const { scope } = await openTestPage({ lists: [aList() as List], elements, entries, workspaces: [] })
    const search = makeEntrySearch(scope, {
      listId: 1,
      elements: Promise.resolve(elements),
      filter: null,
      excludedUUIDs: [],
      hiddenUuids,
      limit: 9,
    })
    expect((await search(typed)).map(({ uuid }) => uuid)).toEqual(found)
  },
)

test.each([
  ['bergcafé', undefined],
  // Whoever types a part of it may mean another one.
  ['berg', 'Bergbahn'],
])('“%s” makes no second one of what stands there already', async (typed, expected) => {
  const elements = [aField('Textfield', 'title', { isPrimary: true })] as ListElement[]
  const entries = ['Bergcafé', 'Bergbahn'].map(title => anEntry(title, { title_text: title, displayString: title }))
  const childList = aList() as List
  const { application, store } = await openTestPage({ lists: [childList], elements, entries })
  const chosen = application
    .get('TavrikUiDialogService')
    .createDialog('SelectReferenceDialog', { childList, chosenUUIDs: ['Bergcafé'] }, { mode: 'modal' })
    .open()
    .then(
      ({ uuid }) => uuid,
      () => undefined,
    )
  await expect.poll(() => document.activeElement?.role).toBe('combobox')
  await userEvent.keyboard(`${typed}{Enter}`)
  expect(await chosen).toEqual(expected)
  expect(await store.entries({ listId: 1 }).loadAll()).toHaveLength(2)
})
