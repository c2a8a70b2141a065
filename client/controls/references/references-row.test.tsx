import { expect, test, vi } from 'vitest'
import type { List, ListElement } from '#contract/lists'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { TavrikError } from '#shared/errors/errors'
import { openTestPage } from '../../testing'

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
