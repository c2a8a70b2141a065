import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { List, ListElement } from '#contract/lists'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../testing'

test.each([
  ['types its name at once, while its details are still on their way', 'New '],
  ['finds none of that name, only one that holds a word of it', 'Choose '],
  ['does so over a cell, where the search opens by itself', null],
])('whoever adds an entry to a field and %s has it under this name', async (_case, opener) => {
  const toSuppliers = (mirrorElementUUID: string) => ({ elementData: { childList: { id: 1 }, mirrorElementUUID } })
  const elements = [
    aField('Textfield', 'title', { isPrimary: true }),
    aField('References', 'buysFrom', toSuppliers('sellsTo')),
    aField('References', 'sellsTo', toSuppliers('buysFrom')),
  ]
  const list = aList({ resourceType: 'database', name: 'Firms' }) as List
  const other = anEntry('Grocer', { title_text: 'Grocer & Sons', displayString: 'Grocer & Sons' })
  const { application, store } = await openTestPage({ lists: [list], elements, entries: [anEntry('Bakery'), other] })
  const listEntry = await store.entry({ listId: 1, uuid: 'Bakery' }).load()
  const opened = opener
    ? application.get('EntryService').openEntryModal({ list, listEntry })
    : application
        .get('TavrikUiDialogService')
        .show('ElementControlDialog', { list, element: elements[1] as ListElement, entry: listEntry })
  void opened.catch(() => {})
  if (opener) {
    const adds = () =>
      [...document.querySelectorAll<HTMLElement>('.tavrik-entry-field button')].find(button =>
        button.textContent?.startsWith(opener),
      )
    await expect.poll(adds).toBeTruthy()
    adds()?.click()
  } else await expect.poll(() => document.activeElement?.role).toBe('combobox')
  await userEvent.keyboard('Mill & Sons{Enter}')
  const titles = async () => (await store.entries({ listId: 1 }).loadAll({})).map(entry => entry.title_text)
  await expect.poll(titles).toContain('Mill & Sons')
  const linked = async () => (await store.entry({ listId: 1, uuid: 'Grocer' }).load()).sellsTo_references ?? []
  expect(await linked()).toEqual([])
  await expect.poll(() => document.querySelector('.tavrik-inline-edit-input')).toBeNull()
})
