import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { peek } from '#client/core'
import type { List } from '#contract/lists'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { TavrikError } from '#shared/errors/errors'
import { openTestPage } from '../../testing'
import { findColumns, matchByName } from './match-columns'

const find = (selector: string, words: string | RegExp) =>
  [...document.querySelectorAll<HTMLElement>(selector)].find(({ textContent }) =>
    typeof words === 'string' ? textContent === words : words.test(textContent ?? ''),
  )
async function need(selector: string, words: string | RegExp): Promise<HTMLElement> {
  await expect.poll(() => find(selector, words)).toBeDefined()
  return find(selector, words) as HTMLElement
}

test('the rows of a file become entries, once every matched column fits, and one undo takes them back', async () => {
  const { application, store } = await openTestPage({
    elements: [aField('Textfield', 'title', { isPrimary: true }), aField('Number', 'price'), aField('Date', 'due')],
    entries: [anEntry('Old', { title_text: 'Old' })],
  })
  const dialogs = application.get('TavrikUiDialogService')
  const result = dialogs.show('CSVEntriesImportDialog', { listId: 1 })
  const csv = 'TITLE;Price;Season\nTea;"1.234,56";2031-04-09\n;;\n"=1+1";2;Spring'
  const file = new File([csv], 'teas.csv', { type: 'text/csv' })
  const findInput = () => document.querySelector('[role=dialog] [type=file]')
  await expect.poll(findInput).not.toBeNull()
  await userEvent.upload(findInput() as Element, file)

  await need('[role=dialog] td', '1,234.56')
  const due = document.querySelector<HTMLSelectElement>('[aria-label="Column for due"]') as HTMLSelectElement
  const choose = (title: string) => userEvent.selectOptions(due, title)
  await choose('Season')
  await need('[role=alert]', /1 row holds no date/)
  await need('[role=alert] + p', /^Spring$/)
  expect((find('[role=dialog] button', 'Import') as HTMLButtonElement).disabled).toBe(true)
  await choose('No column')
  await expect
    .poll(() => document.querySelector('[role=dialog]')?.textContent)
    .toContain('Left out of the file: Season')
  await userEvent.click(await need('[role=dialog] button', /Import 2/))
  await result
  const load = async () =>
    (await store.entries({ listId: 1 }).load({})).map(entry => [entry.title_text, entry.price_number])
  expect(await load()).toEqual(
    expect.arrayContaining([
      ['Tea', 1234.56],
      ['=1+1', 2],
    ]),
  )
  const titles = async () => (await load()).map(([title]) => title)
  await store.undo()
  expect(await titles()).toEqual(['Old'])
  await store.redo()
  expect(await titles()).toHaveLength(3)
  await userEvent.click(await need('button', 'Undo'))
  await expect.poll(titles).toEqual(['Old'])
  // The next Ctrl+Z would bring them back.
  expect(store.getLastStep()).toBeUndefined()
})

test('labels that a column holds and its field lacks can be added', async () => {
  const others = Array.from({ length: 12 }, (_, index) => aField('Number', `number ${index}`))
  const { application } = await openTestPage({
    elements: [aField('Textfield', 'title', { isPrimary: true }), ...others, aField('Categories', 'client')],
  })
  void application.get('TavrikUiDialogService').show('CSVEntriesImportDialog', { listId: 1 })
  const findInput = () => document.querySelector('[role=dialog] [type=file]')
  await expect.poll(findInput).not.toBeNull()
  const file = new File(['Title,Client\nDraft,Kestrel\nPhotos,Lumen\nText,Kestrel'], 'hours.csv', { type: 'text/csv' })
  await userEvent.upload(findInput() as Element, file)
  const { bottom } = (await need('[role=dialog] button', 'Add 2 labels')).getBoundingClientRect()
  expect(bottom).toBeLessThanOrEqual(innerHeight)
})

test('the times that stand beside a day come with it into a list that is there', async () => {
  const { application } = await openTestPage({
    elements: [aField('Textfield', 'title', { isPrimary: true }), aField('Date', 'due')],
  })
  void application.get('TavrikUiDialogService').show('CSVEntriesImportDialog', { listId: 1 })
  const findInput = () => document.querySelector('[role=dialog] [type=file]')
  await expect.poll(findInput).not.toBeNull()
  const file = new File(['Title;Due;Start;End\nPruning;2031-04-09;07:30;12:00'], 'hours.csv', { type: 'text/csv' })
  await userEvent.upload(findInput() as Element, file)
  await need('[role=dialog] td', /^04\/09\/2031.*7:30 AM - 12:00 PM$/)
})

test('a toast counts lists until each is there or gone, also one that was there before it', async () => {
  const lists = ['early', 'late', 'gone'].map((uuid, place) => ({ ...aList(), id: place + 1, uuid }))
  const { application, server } = await openTestPage({ lists: lists.slice(0, 1) })
  const why = 'Trello does not answer.'
  server.answer('GET imports/failures', () => [
    { uuid: 'gone', error: new TavrikError('BAD_REQUEST', why, why).toRecord() },
    { uuid: 'unseen', error: new TavrikError('BAD_REQUEST', why, why).toRecord() },
  ])
  const { toasts$ } = application.get('ToastService')
  const events = application.get('ApplicationEventBus')
  const last = () => peek(toasts$).at(-1)
  const tell = (name: 'tavrik-list-added' | 'tavrik-list-changed' | 'tavrik-list-removed', place: number, more = {}) =>
    events.emit(name, { list: { ...lists[place], ...more } as List, user: undefined })

  application.get('showSpinnerForListImport')({ title: 'Tool', uuidsToWaitFor: ['early', 'late', 'gone'] })
  expect(last()).toMatchObject({ showSpinner: true, message: 'Imported: 1 / 3' })
  tell('tavrik-list-added', 1, { isBuilding: true })
  tell('tavrik-list-removed', 0)
  expect(last()).toMatchObject({ showSpinner: true, message: 'Imported: 1 / 3 (1 failed imports)' })
  tell('tavrik-list-changed', 1)
  tell('tavrik-list-removed', 2)
  expect(last()).toMatchObject({ showSpinner: false, type: 'error', message: 'Imported: 2 / 3 (2 failed imports)' })
  await expect.poll(() => last()?.message).toBe(`Imported: 2 / 3 (2 failed imports). ${why}`)

  // It failed before the page heard of it.
  application.get('showSpinnerForListImport')({ title: 'Tool', uuidsToWaitFor: ['unseen'] })
  await expect.poll(last).toMatchObject({ showSpinner: false, message: `Imported: 0 / 1 (1 failed imports). ${why}` })
})

test('equal names are paired, and what somebody has chosen stays', () => {
  const fields = [
    { uuid: 'a', name: 'Title' },
    { uuid: 'b', name: 'Due' },
  ]
  const columns = findColumns([['due', ' TITLE ', ''], ['x']], true, number => `Column ${number}`)
  expect(columns.map(({ name }) => name)).toEqual(['due', 'TITLE', 'Column 3'])
  expect(matchByName(columns, fields, {})).toEqual({ a: 1, b: 0 })
  expect(matchByName(columns, fields, { a: 0, b: null })).toEqual({ a: 0, b: null })
  expect(matchByName(columns, fields, { a: 0 })).toEqual({ a: 0 })
})

test.each([
  [['2027-01-09', '2027-01-14'], true],
  [['2027-01-09', null], false],
])('a new list with the dates %j: how one field holds an end is said: %s', async (row, isSaid) => {
  const { application } = await openTestPage({})
  const columns = ['Start', 'End'].map(name => ({ name, elementcategoryName: 'Date' }))
  const preview = { name: 'Phases', delimiter: ';', columns, rows: [row], rowCount: 1 }
  vi.spyOn(application.get('ListModelService'), 'previewCsv').mockResolvedValue(preview as never)
  void application
    .get('TavrikUiDialogService')
    .show('CSVImportPreviewDialog', { csvString: 'Start;End', workspace: {} as never })
    .catch(() => {})
  const dialog = () => document.querySelector('.tavrik-import__preview')
  await expect.poll(() => dialog()?.textContent).toContain('01/09/2027')
  expect(dialog()?.textContent.includes('write both into it: 01/09/2027 - 01/14/2027')).toBe(isSaid)
})

test('a column of names links the new entries with those of another list', async () => {
  const customer = {
    ...aField('References', 'customer'),
    elementData: { childList: { id: 2 }, childListUUID: 'clients' },
  }
  const titleOf = (listId: number) => ({
    ...aField('Textfield', `title${listId}`, { isPrimary: true }),
    listId,
    id: listId,
  })
  const clients = ['Kestrel', 'Lumen, Ltd'].map(name =>
    anEntry(name, { listId: 2, displayString: name, title2_text: name, title2_searchText: name } as never),
  )
  const { application, store } = await openTestPage({
    lists: [aList(), aList({ id: 2, uuid: 'clients', name: 'Clients' })],
    elements: [titleOf(1), customer as never, titleOf(2)],
    entries: clients,
  })
  const result = application.get('TavrikUiDialogService').show('CSVEntriesImportDialog', { listId: 1 })
  const findInput = () => document.querySelector('[role=dialog] [type=file]')
  await expect.poll(findInput).not.toBeNull()
  const csv = 'title1,customer\nFlyer,kestrel\nPoster,"Lumen, Ltd"\nMenu,Harbour'
  await userEvent.upload(findInput() as Element, new File([csv], 'orders.csv', { type: 'text/csv' }))
  await need('[role=alert] + p', /^Harbour$/)
  await userEvent.click(await need('[role=dialog] button', 'Leave empty'))
  await userEvent.click(await need('[role=dialog] button', /Import 3/))
  await result
  const made = await store.entries({ listId: 1 }).load({})
  expect(made.map(entry => Reflect.get(entry, 'customer_references'))).toEqual([['Kestrel'], ['Lumen, Ltd'], []])
})
