import { omit } from 'es-toolkit'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { peek } from '#client/core'
import type { EntryValues, ListEntry } from '#contract/entries'
import { aField, aList, anEntry } from '#shared/entries/testing'
import type { RecurrenceRule } from '#shared/recurrence/rule'
import { openTestPage } from '../../testing'
import { archiveEntries } from './archive-entries'
import { runEntryCommand } from './entry-commands'

test.each([
  ['those that are selected', { selectAll: false, listEntryUuids: ['One', 'Three'] }, ['Three', 'One']],
  ['all but one', { selectAll: true, listEntryUuids: ['One'] }, ['Three', 'Two']],
])('%s are printed as the screen shows them', async (_which, selected, printed) => {
  const entries = ['One', 'Two', 'Three'].map(name => anEntry(name, { title_text: name }))
  const { application } = await openTestPage({ entries })
  const list = Object.values(application.get('WorkspacesAndListsLiveCache').allListsById$.getValue())[0]
  application.get('CollectionService').setVisibleEntries(entries.toReversed())
  const createDialog = vi
    .spyOn(application.get('TavrikUiDialogService'), 'createDialog')
    .mockReturnValue({ open: async () => null } as never)
  const rights = { canCreate: true, canEdit: true, canArchive: true }
  const choice = { list: list as never, listElements: [], filter: null, count: 2, rights, ...selected }
  await runEntryCommand('print', choice, application)
  const given = createDialog.mock.calls[0]?.[1] as { listEntries: ListEntry[] } | undefined
  expect(given?.listEntries.map(({ uuid }) => uuid)).toEqual(printed)
})

test('a press brings back many that were archived at once, and none that somebody else had archived before', async () => {
  const entries = ['One', 'Two', 'Three', 'Four'].map(name => anEntry(name, { title_text: name }))
  const { application, server, store } = await openTestPage({ entries })
  const rights = { canCreate: true, canEdit: true, canArchive: true }
  const listEntryUuids = ['One', 'Three', 'Four']
  const choice = { list: aList(), listElements: [], filter: null, count: 3, rights, selectAll: false, listEntryUuids }
  const archived = runEntryCommand('archive', choice, application)
  const question = page.getByRole('alertdialog').getByRole('button', { name: 'Archive' })
  await expect.element(question).toBeVisible()
  await server.doElsewhere(store.entry({ listId: 1, uuid: 'Four' }).deprecate({}))
  await question.click()
  await archived
  const live = async () => (await store.entries({ listId: 1 }).loadAll()).map(({ uuid }) => uuid)
  expect(await live()).toEqual(['Two'])
  expect(peek(application.get('ToastService').toasts$).map(({ title }) => title)).toEqual(['2 tasks archived'])

  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(live).toHaveLength(3)
})

test.each([
  ['from a list that they do not know', { childList: { id: 99 }, mirrorElementUUID: 'guests' }],
  ['that lead only one way', { childList: { id: 1 } }],
])('nobody is asked about references %s: these stay', async (_case, elementData) => {
  const plan = aField('References', 'plan', { elementData })
  const { application, store } = await openTestPage({
    elements: [plan],
    entries: [anEntry('Guest', { plan_references: ['Fair'] })],
  })
  const load = () => store.entry({ listId: 1, uuid: 'Guest' }).load()
  await archiveEntries(application, aList(), [await load()])
  expect(await load()).toMatchObject({ deprecated_at: expect.any(String), plan_references: ['Fair'] })
})

test.each([
  ['goes by the calendar', 'auto', /shows this date in calendars again/],
  ['waits for its task', 'task', /^$/],
] as const)(
  'whoever archives one date of a series that %s hears whether it comes back',
  async (_rule, type, expected) => {
    const rule: RecurrenceRule = {
      id: 7,
      listId: 1,
      elementId: 1,
      type,
      frequency: 'weekly',
      interval: 1,
      dateTimeStart: '2031-02-12',
      template: { title_text: 'Lesson' } as EntryValues,
    }
    const due = aField('Date', 'due', { id: 1 })
    const occurrence = { id: 1, ruleId: 7, sequence: 2, date: '2031-02-26' }
    const { application, store } = await openTestPage({
      elements: [due],
      entries: [anEntry('Lesson', { occurrence })],
      more: step => step.set('RECURRENCE_RULES', { listId: 1 }, { 7: rule }),
    })
    await archiveEntries(application, aList(), [await store.entry({ listId: 1, uuid: 'Lesson' }).load()])
    expect(peek(application.get('ToastService').toasts$)[0]?.message ?? '').toMatch(expected)
  },
)

test('one that was archived without its references is brought back with them', async () => {
  const title = aField('Textfield', 'title', { isPrimary: true })
  const room = aField('References', 'room', { elementData: { childList: { id: 1 }, mirrorElementUUID: 'guests' } })
  const entries = [anEntry('Guest', { title_text: 'Guest', room_references: ['Suite'] }), anEntry('Suite', {})]
  const { application, store } = await openTestPage({ elements: [title, room], entries })
  const archived = archiveEntries(application, aList(), [await store.entry({ listId: 1, uuid: 'Guest' }).load()])
  await page.getByRole('button', { name: 'Remove references' }).click()
  await archived
  const guest = async () => (await store.entry({ listId: 1, uuid: 'Guest' }).load()) as ListEntry & EntryValues
  expect(await guest()).toMatchObject({ deprecated_at: expect.any(String), room_references: [] })

  await page.getByRole('button', { name: 'Undo' }).last().click()
  await expect.poll(guest).toMatchObject({ deprecated_at: null, room_references: ['Suite'] })
})

test('after several were duplicated the copies are selected, not what lies below them: the next change is for these', async () => {
  const { application, store } = await openTestPage({})
  let copies: string[] = []
  vi.spyOn(store, 'dispatch').mockImplementation(async action => {
    const { payload } = action as unknown as { payload: { listEntryUuidMap: Record<string, string> } }
    copies = ['One', 'Two'].map(uuid => payload.listEntryUuidMap[uuid] as string)
    return ['Copied step', ...copies].map(uuid => anEntry(uuid)) as never
  })
  const rights = { canCreate: true, canEdit: true, canArchive: true }
  const listEntryUuids = ['One', 'Two']
  const selection = application.get('CollectionServiceSelectedEntries')
  selection.replaceSelection({ listId: 1, selectedUuids: listEntryUuids })
  const choice = { list: aList(), listElements: [], filter: null, count: 2, rights, selectAll: false, listEntryUuids }
  const duplicated = runEntryCommand('duplicate', choice, application)
  await page.getByRole('alertdialog').getByRole('button', { name: 'Duplicate' }).click()
  await duplicated
  expect(copies).toHaveLength(2)
  expect(selection.getSelectedListEntryUuids({ listId: 1 })).toEqual(copies)
})

test('after all were duplicated the copies are selected, though what appears is left out of all', async () => {
  const { application, store } = await openTestPage({ entries: [anEntry('May')] })
  application.get('CollectionService').setList(aList())
  const selection = application.get('CollectionServiceSelectedEntries')
  selection.reverseSelection({ listId: 1 })
  vi.spyOn(store, 'dispatch').mockImplementation(async () => {
    application.get('ApplicationEventBus').emit('tavrik-collection-listentries-added', [anEntry('Copy')], {} as never)
    return [anEntry('Copy')] as never
  })
  const rights = { canCreate: true, canEdit: true, canArchive: true }
  const choice = {
    list: aList(),
    listElements: [],
    filter: null,
    count: 2,
    rights,
    selectAll: true,
    listEntryUuids: [],
  }
  const duplicated = runEntryCommand('duplicate', choice, application)
  await page.getByRole('button', { name: 'Duplicate' }).click()
  await duplicated
  expect(selection.getSelectAllFlag({ listId: 1 })).toBe(false)
  expect(selection.getSelectedListEntryUuids({ listId: 1 })).toEqual(['Copy'])
})

test('whoever duplicates an order reads which of its links stay with the original alone', async () => {
  const mirror = (name: string) =>
    aField('References', name, { elementData: { childList: { id: 2 }, mirrorElementUUID: 'theirs' } })
  const values = { hours_references: ['Monday'], customer_references: ['Ann'] }
  const { application, store } = await openTestPage({
    elements: [mirror('hours'), mirror('customer'), mirror('invoice')],
    entries: [anEntry('Order', values)],
  })
  const listElements = await store.elements({ listId: 1 }).load()
  vi.spyOn(store, 'dispatch').mockResolvedValue([anEntry('Copy', omit(values, ['hours_references']))] as never)
  const rights = { canCreate: true, canEdit: true, canArchive: true }
  const choice = { list: aList(), listElements, filter: null, count: 1, rights, selectAll: false }
  await runEntryCommand('duplicate', { ...choice, listEntryUuids: ['Order'] }, application)
  const notices = application.get('ToastService').toasts$.getValue()
  expect(notices.map(({ title }) => title)).toEqual(['Only in the original: hours'])
})

test('what comes into a column while somebody is asked about it is not meant, however slowly the list is read', async () => {
  const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Number', 'budget')]
  const entries = ['One', 'Two'].map(name => anEntry(name, { title_text: name }))
  const { application, store } = await openTestPage({ elements, entries })
  let read = () => {}
  const isRead = new Promise<void>(resolve => (read = resolve))
  const entriesOf: typeof store.entries = identifiers => {
    const accessors = store.entries(identifiers)
    return { ...accessors, loadAll: (...given) => isRead.then(() => accessors.loadAll(...given)) }
  }
  application.provide('TavrikStore', { ...store, entries: entriesOf })
  const operations = application.get('BulkOperationService')
  const add = (name: string) => store.dispatch(store.entry({ listId: 1, uuid: name }).create({ title_text: name }))
  const load = () => store.entries({ listId: 1 }).load()
  const all = { list: aList(), filter: null }

  const changed = operations.openModalAndSetValues({
    ...{ ...all, listEntriesFilteredTotal: 2, availableListElementsInDialog: elements },
    selectedListElementInDialog: elements[1],
  })
  await expect.poll(() => document.activeElement?.matches('input[inputmode=decimal]')).toBe(true)
  await add('Three')
  await userEvent.keyboard('12')
  await page.getByRole('dialog').getByRole('button', { name: 'Change' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Change' }).click()
  read()
  await changed
  expect((await load()).map(entry => (entry as EntryValues).budget_number)).toEqual([12, 12, null])

  const archived = operations.deprecateListEntriesViaFilter({
    ...{ ...all, listElements: [], listEntryUuids: [], shouldDeleteAll: true, count: 3 },
  })
  const confirmation = page.getByRole('alertdialog').getByRole('button', { name: /^Archive/ })
  await expect.element(confirmation).toBeVisible()
  await add('Four')
  await confirmation.click()
  await archived
  await expect.poll(async () => (await load()).map(({ uuid }) => uuid)).toEqual(['Four'])
})
