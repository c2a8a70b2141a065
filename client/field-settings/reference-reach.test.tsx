import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { aField, aList } from '#shared/entries/testing'
import { openTestPage } from '../testing'
import { ReferenceReach } from './reference-reach'

test('a field whose maker has lost the other list goes on with the rights of who agrees', async () => {
  const childList = { id: 2, uuid: 'list-2' }
  const field = aField('References', 'customer', {
    elementData: { childList, childListUUID: 'list-2', mirrorElementUUID: 'orders' },
  })
  const { show, server, store } = await openTestPage({
    lists: [aList(), aList({ id: 2, name: 'Customers' })],
    elements: [aField('Textfield', 'title', { isPrimary: true }), field],
  })
  server.answer('GET lists/:listAllId/elements/:elementAllId/reach', () => ({ isLost: true }))
  const place = show(<ReferenceReach element={field} />)
  await expect.poll(() => place.textContent).toContain('“Customers”')
  await userEvent.click(place.querySelector('button') as HTMLElement)
  await expect.poll(() => place.textContent).toBe('')
  expect((await store.element({ listId: 1, uuid: 'customer' }).load()).elementData).toMatchObject({ childList })
})
