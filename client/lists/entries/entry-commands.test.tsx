import { expect, test, vi } from 'vitest'
import type { ListEntry } from '#contract/entries'
import { anEntry } from '#shared/entries/testing'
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
