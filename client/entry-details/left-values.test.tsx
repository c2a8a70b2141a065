import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { aField, aList, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../testing'

test('values that whoever moved an entry could not see are named there, and taken over with one press', async () => {
  const own = [
    aField('Textfield', 'title', { isPrimary: true }),
    aField('Textfield', 'notes'),
    aField('Number', 'price'),
  ]
  const former = [
    aField('Textfield', 'gate', { name: 'Gate', listId: 2 }),
    aField('Number', 'cost', { name: 'Cost', listId: 2 }),
    aField('Number', 'hours', { name: 'Hours', listId: 2 }),
  ]
  const listEntry = anEntry('new', { title_text: 'Order', price_number: 5, originData: { listId: 2, uuid: 'old' } })
  const original = anEntry('old', {
    listId: 2,
    deprecated_at: '2031-01-01T00:00:00.000Z',
    movedTo: { listId: 1, uuid: 'new', leftFields: ['gate', 'cost'] },
    ...{ gate_text: 'Code 4711', cost_number: 80, hours_number: 3 },
  })
  const { application, store, openEntry } = await openTestPage({
    lists: [aList(), aList({ id: 2, name: 'Orders' })],
    elements: [...own, ...former],
    entries: [listEntry, original],
  })
  vi.spyOn(application.get('ListModelService'), 'getListElementMapSuggestions').mockResolvedValue({
    suggestionsMap: { gate: 'notes', cost: 'price', hours: null },
    sourceListElements: former,
    targetListElements: own,
  })
  openEntry(listEntry)
  const notice = () =>
    [...document.querySelectorAll('.ui-notice')].find(({ textContent }) => textContent?.includes('Orders')) ?? null
  await expect.poll(() => notice()?.textContent).toMatch(/“Orders”: Gate\./)
  await userEvent.click(notice()?.querySelector('button') as HTMLElement)
  await expect.poll(notice).toBeNull()
  const { notes_text, price_number } = await store.entry({ listId: 1, uuid: 'new' }).load()
  expect([notes_text, price_number]).toEqual(['Code 4711', 5])
})
