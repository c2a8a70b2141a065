import { expect, test } from 'vitest'
import type { List } from '#contract/lists'
import { aField, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../testing'

test('details show what the server gave an entry while they were fetched', async () => {
  const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Number', 'extra')]
  const { application, store, server } = await openTestPage({ elements, entries: [anEntry('Logo')] })
  const [list] = Object.values(application.get('WorkspacesAndListsLiveCache').allListsById$.getValue())
  const accessor = store.entry({ listId: 1, uuid: 'Logo' })
  const listEntry = await accessor.load()
  await server.doElsewhere(accessor.update({ extra_number: 42 } as never))
  await expect.poll(async () => (await accessor.load()).extra_number).toBe(42)
  void application
    .get('EntryService')
    .getEntryDetailsDialog({ list: list as List, listEntry })
    .then(dialog => dialog.open())
    .catch(() => {})
  await expect.poll(() => document.querySelector<HTMLInputElement>('.tavrik-entry-field input')?.value).toBe('42.00')
})
