import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { ListEntry } from '#contract/entries'
import { aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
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

test('a press brings back many that were archived at once', async () => {
  const entries = ['One', 'Two', 'Three'].map(name => anEntry(name, { title_text: name }))
  const { application, store } = await openTestPage({ entries })
  const rights = { canCreate: true, canEdit: true, canArchive: true }
  const listEntryUuids = ['One', 'Three']
  const choice = { list: aList(), listElements: [], filter: null, count: 2, rights, selectAll: false, listEntryUuids }
  const archived = runEntryCommand('archive', choice, application)
  await page.getByRole('alertdialog').getByRole('button', { name: 'Archive' }).click()
  await archived
  const live = async () => (await store.entries({ listId: 1 }).loadAll()).map(({ uuid }) => uuid)
  expect(await live()).toEqual(['Two'])

  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(live).toHaveLength(3)
})
