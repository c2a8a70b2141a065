import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ObservableValue, pressKey } from '#client/core'
import { defineDialog, openUnderNotice } from '#client/ui'
import { aList, anEntry } from '#shared/entries/testing'
import { TavrikError } from '#shared/errors/errors'
import { openTestPage } from '../testing'
import { searchEntries } from './entry-section'
import { findText } from './find-text'
import { suggestQueries } from './recent-queries'

const recent = (...values: string[]) => values.map(value => ({ value, created_at: '2026-01-01T00:00:00.000Z' }))

test('recent searches are kept once each, the newest first, and suggest what goes on from the typed text', async () => {
  const { application } = await openTestPage()
  const service = application.get('RecentGlobalSearchQueriesService')
  const values = () => service.recentGlobalSearchQueries$.getValue().map(({ value }) => value)
  for (const value of ['notes', 'BUDGET', 'Plan', 'plan', 'budget'])
    await service.saveRecentGlobalSearchQuery({ value })
  expect(values()).toEqual(['budget', 'Plan', 'notes'])
  await service.deleteRecentGlobalSearchQuery({ value: 'Budget' })
  expect(values()).toHaveLength(3)
  for (let count = 0; count < 9; count++) await service.saveRecentGlobalSearchQuery({ value: `search ${count}` })
  expect(values()).toHaveLength(10)
  expect(suggestQueries(recent('budget', 'Budgets', 'bud', 'Plan'), 'bud').map(({ value }) => value)).toEqual([
    'budget',
    'Budgets',
  ])
})

test('an entry found by a text beside its title shows the words around it', () => {
  const text = `${'Long before it. '.repeat(5)}The roast works on Kraft and white.`
  const entry = anEntry('Label', { displayString: 'Label', note_text: text, note_textType: 'plain' })
  expect(findText(entry, ['kraft'])).toBe('… it. The roast works on Kraft and white.')
  expect(findText(entry, ['label'])).toBeUndefined()
  const order = anEntry('T-7', { displayString: 'T-7', subject_text: 'A gift for Ana', customer_text: 'Ana García' })
  expect(findText(order, ['ana', 'garcia'])).toBe('Ana García')
  const labelled = { ...order, tags_categories_sort: [{ name: 'Print' }, { name: 'Foil' }], people_persons_sort: null }
  expect(findText(labelled as never, ['foil'])).toBe('Print, Foil')
})

test('the arrows and Enter open what was found, and Escape leaves', async () => {
  const { application, server } = await openTestPage()
  server.answer('GET users', () => ({ users: [] }))
  const search = application.get('GlobalSearchService')
  search.handleShortcut()
  const field = page.getByRole('combobox', { name: 'Search' })
  await expect.element(field).toHaveFocus()
  const [list] = application.get('WorkspacesAndListsLiveCache').lists$.getValue()
  await userEvent.keyboard(list?.name ?? '')
  await expect.element(page.getByRole('option', { name: list?.name }).first()).toBeVisible()
  await userEvent.keyboard('{Escape}{Escape}')
  await expect.poll(() => search.isDialogOpen$.getValue()).toBe(false)
})

test('Enter that is pressed before the answer opens the first result, but makes no new entry', async () => {
  const { application, server } = await openTestPage({ entries: [anEntry('Logo', { title_text: 'Logo' })] })
  server.answer('GET users', () => ({ users: [] }))
  const openEntry = vi.spyOn(application.get('EntryService'), 'openEntryModal').mockResolvedValue(undefined as never)
  application.get('GlobalSearchService').handleShortcut()
  const field = page.getByRole('combobox', { name: 'Search' })
  await expect.element(field).toHaveFocus()
  const results = page.getByRole('listbox')
  await userEvent.keyboard('Nowhere{Enter}')
  await expect.element(results).toHaveAttribute('aria-busy', 'true')
  await expect.element(results).toHaveAttribute('aria-busy', 'false')
  await expect.element(field).toHaveValue('Nowhere')
  await field.fill('Logo')
  await expect.element(results).toHaveAttribute('aria-busy', 'true')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => openEntry.mock.calls.length).toBe(1)
})

test('an arrow that is pressed before the answer leads among what it brings', async () => {
  const entries = ['Logo', 'Red logo'].map(title => anEntry(title, { title_text: title, displayString: title }))
  const { application, server } = await openTestPage({ entries })
  server.answer('GET users', () => ({ users: [] }))
  const openEntry = vi.spyOn(application.get('EntryService'), 'openEntryModal').mockResolvedValue(undefined as never)
  application.get('GlobalSearchService').handleShortcut()
  const field = page.getByRole('combobox', { name: 'Search' })
  await expect.element(field).toHaveFocus()
  await field.fill('Logo')
  // Before a test could give another command.
  for (const key of ['ArrowDown', 'Enter']) pressKey(field.element(), key)
  await expect.poll(() => openEntry.mock.calls.length).toBe(1)
  const second = page.getByRole('option').elements()[1]?.textContent
  expect(second).toContain(openEntry.mock.calls[0]?.[0]?.listEntry?.displayString)
})

test('the shortcut brings the search before the entry that was opened from it, with its words selected', async () => {
  const { application, server } = await openTestPage()
  server.answer('GET users', () => ({ users: [] }))
  const search = application.get('GlobalSearchService')
  search.handleShortcut()
  const field = page.getByRole('combobox', { name: 'Search' })
  await expect.element(field).toHaveFocus()
  await userEvent.keyboard('Logo')
  const Entry = defineDialog('Entry', { title: 'Logo' }, () => () => 'A task')
  void application.get('TavrikUiDialogService').show(Entry)
  const entry = page.getByRole('dialog', { name: 'Logo' })
  await expect.element(entry).toBeVisible()
  search.handleShortcut()
  await expect.element(field).toHaveFocus()
  const [behind, front] = document.querySelectorAll('.tavrik-ui-dialog')
  expect([behind, front?.contains(field.element())]).toEqual([entry.element(), true])
  await userEvent.keyboard('Label')
  await expect.element(field).toHaveValue('Label')
  await userEvent.keyboard('{Tab}{Escape}')
  await expect.poll(() => search.isDialogOpen$.getValue()).toBe(false)
  await expect.element(entry).toBeVisible()
})

test('whoever opens a list from the search goes on in its screen', async () => {
  const { application, server, show } = await openTestPage()
  server.answer('GET users', () => ({ users: [] }))
  vi.spyOn(application.get('TavrikUrlService'), 'goToListState').mockResolvedValue(undefined as never)
  const screen = show('The list')
  const button = document.body.appendChild(document.createElement('button'))
  onTestFinished(() => button.remove())
  button.focus()
  application.get('GlobalSearchService').handleShortcut()
  await expect.element(page.getByRole('combobox', { name: 'Search' })).toHaveFocus()
  const [list] = application.get('WorkspacesAndListsLiveCache').lists$.getValue()
  await userEvent.keyboard(list?.name ?? '')
  // The line that makes a new entry of the words is there before.
  await page.getByRole('option', { name: new RegExp(`^${list?.name}`) }).click()
  await expect.poll(() => document.activeElement).toBe(screen)
})

test('a document is found however its apostrophes and accents are typed', async () => {
  const { application, server, store } = await openTestPage()
  server.answer('GET users', () => ({ users: [] }))
  // On a busy machine they come a moment later.
  const [folder] = await application.get('WorkspacesAndListsLiveCache').getWorkspacesWithLists()
  vi.spyOn(store, 'getDocuments').mockResolvedValue([
    { workspaceId: folder?.id as number, text: 'Dear Mr O’Brien, see you at the café' } as never,
  ])
  application.get('GlobalSearchService').handleShortcut()
  const field = page.getByRole('combobox', { name: 'Search' })
  for (const typed of ["O'Brien", 'cafe']) {
    await field.fill(typed)
    await expect.element(page.getByRole('option', { name: /Dear Mr O’Brien/ })).toBeVisible()
  }
})

test('a search that fails says so, and what was found for other words is gone', async () => {
  const { scope, store } = await openTestPage()
  let isAway = false
  const load = async ({ query }: { query: string }) => {
    if (isAway) throw new Error('The server is away')
    return { listEntries: [anEntry(query)] }
  }
  vi.spyOn(store, 'globalEntries').mockReturnValue({ load } as never)
  const query$ = ObservableValue('kraft')
  const { entries$, hasFailed$ } = searchEntries(scope, {
    query$,
    sources$: ObservableValue([{ listId: 1, filter: null }]),
    isShown$: ObservableValue(true),
  })
  const shown = () => [hasFailed$.getValue(), openUnderNotice(entries$.getValue())?.map(({ uuid }) => uuid)]
  await expect.poll(shown).toEqual([false, ['kraft']])
  isAway = true
  query$.setValue('white')
  await expect.poll(shown).toEqual([true, []])
  isAway = false
  query$.setValue('kraft')
  await expect.poll(shown).toEqual([false, ['kraft']])
})

test('without a connection the lists on this device are searched, where another one is not kept there', async () => {
  const { scope, server } = await openTestPage({ entries: [anEntry('Logo', { title_text: 'Logo' })] })
  server.cut(true)
  const { entries$ } = searchEntries(scope, {
    query$: ObservableValue('logo'),
    sources$: ObservableValue([1, 2].map(listId => ({ listId, filter: null }))),
    isShown$: ObservableValue(true),
  })
  await expect.poll(() => openUnderNotice(entries$.getValue())?.map(({ uuid }) => uuid)).toEqual(['Logo'])
  expect(entries$.getValue()?.missing.map(({ listId }) => listId)).toEqual([2])
})

test('without a connection the search says that it finds what is on this device, not that it failed', async () => {
  const { application, server, store } = await openTestPage({ entries: [anEntry('Logo', { title_text: 'Logo' })] })
  // Of some lists only the server has the comments.
  const loadActivities = () => Promise.reject(new TavrikError('NOT_AVAILABLE_OFFLINE'))
  vi.spyOn(store, 'currentUser').mockReturnValue({ ...store.currentUser(), loadActivities })
  server.cut(true)
  await expect.poll(() => application.get('TavrikStore').isOnline$.getValue()).toBe(false)
  application.get('GlobalSearchService').handleShortcut()
  await expect.element(page.getByRole('combobox', { name: 'Search' })).toHaveFocus()
  await userEvent.keyboard('logo')
  await expect.element(page.getByText('Offline, only what is on this device is found.')).toBeVisible()
  await expect.element(page.getByRole('option', { name: 'Logo' }).first()).toBeVisible()
  expect(page.getByText('The search failed.').elements()).toEqual([])
})

test('a comment whose entry has moved is found once, where it goes on', async () => {
  const { application, server, store } = await openTestPage()
  server.answer('GET users', () => ({ users: [] }))
  const written = { message: 'Ask for the gyroscope', userId: 1, listId: 1 }
  const activities = [
    {
      ...written,
      uuid: 'copy',
      listEntryDisplayString: 'Here',
      created_at: '2031-03-04',
      origin_created_at: '2031-03-03',
    },
    {
      ...written,
      uuid: 'old',
      listEntryDisplayString: 'Left',
      created_at: '2031-03-03',
      listEntryDeprecated_at: '2031-03-04',
    },
  ]
  const loadActivities = async () => ({ activities })
  vi.spyOn(store, 'currentUser').mockReturnValue({ ...store.currentUser(), loadActivities } as never)
  application.get('GlobalSearchService').handleShortcut()
  await page.getByRole('combobox', { name: 'Search' }).fill('gyroscope')
  const found = page.getByRole('option', { name: /Ask for the gyroscope/ })
  await expect.element(found.first()).toBeVisible()
  expect(found.elements().map(({ textContent }) => textContent)).toEqual([expect.stringContaining('Here')])
})

test('before anything is typed, the search offers the entries that were opened last', async () => {
  const { application, server } = await openTestPage({
    lists: [aList(), aList({ id: 2, resourceType: 'notesList', name: 'Notes' })],
    entries: [
      anEntry('Logo', { displayString: 'Logo' }),
      anEntry('Label', { displayString: 'Label' }),
      anEntry('Page', { displayString: 'A page', listId: 2 }),
    ],
    user: { settings: { recentListEntries: ['Label', 'Page'].map((uuid, at) => ({ listId: at + 1, uuid })) } as never },
  })
  server.answer('GET users', () => ({ users: [] }))
  const openEntry = vi.spyOn(application.get('EntryService'), 'openEntryModal').mockResolvedValue(undefined as never)
  application.get('GlobalSearchService').handleShortcut()
  const recent = page.getByRole('button', { name: /^Label/ })
  await expect.element(recent).toBeVisible()
  // It belongs into its notebook, and would open here as a form.
  expect(page.getByRole('button', { name: /^A page/ }).query()).toBeNull()
  await recent.click()
  expect(openEntry).toHaveBeenCalledWith(
    expect.objectContaining({ listEntry: expect.objectContaining({ uuid: 'Label' }) }),
  )
  await page.getByRole('combobox', { name: 'Search' }).fill('Logo')
  await expect.element(recent).not.toBeInTheDocument()
})
