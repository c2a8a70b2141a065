import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { List } from '#contract/lists'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../testing'

test('whoever adds an entry to a field types its name at once, while its details are still on their way', async () => {
  const toSuppliers = (mirrorElementUUID: string) => ({ elementData: { childList: { id: 1 }, mirrorElementUUID } })
  const elements = [
    aField('Textfield', 'title', { isPrimary: true }),
    aField('References', 'buysFrom', toSuppliers('sellsTo')),
    aField('References', 'sellsTo', toSuppliers('buysFrom')),
  ]
  const list = aList({ resourceType: 'database', name: 'Firms' }) as List
  const { application, store } = await openTestPage({ lists: [list], elements, entries: [anEntry('Bakery')] })
  const listEntry = await store.entry({ listId: 1, uuid: 'Bakery' }).load()
  void application
    .get('EntryService')
    .openEntryModal({ list, listEntry })
    .catch(() => {})
  const adds = () =>
    [...document.querySelectorAll<HTMLElement>('.tavrik-entry-field button')].find(button =>
      button.textContent?.startsWith('New '),
    )
  await expect.poll(adds).toBeTruthy()
  adds()?.click()
  await userEvent.keyboard('Mill & Sons{Enter}')
  const titles = async () => (await store.entries({ listId: 1 }).loadAll({})).map(entry => entry.title_text)
  await expect.poll(titles).toContain('Mill & Sons')
  await expect.poll(() => document.querySelector('.tavrik-inline-edit-input')).toBeNull()
})
