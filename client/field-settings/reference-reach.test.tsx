import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { aField, aList } from '#shared/entries/testing'
import { openTestPage } from '../testing'
import { FormulaGap } from './formula-gap'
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
  server.answer('GET lists/:listAllId/elements/:elementAllId/reach', () => ({ isLost: true, mayAdopt: false }))
  const place = show(<ReferenceReach element={field} />)
  await expect.poll(() => place.textContent).toContain('“Customers”')
  await userEvent.click(place.querySelector('button') as HTMLElement)
  await expect.poll(() => place.textContent).toBe('')
  expect((await store.element({ listId: 1, uuid: 'customer' }).load()).elementData).toMatchObject({ childList })
})

test('only whoever may read what a formula reads is asked to let it go on', async () => {
  const formulaData = { expression: {}, gap: 'noRight' }
  const field = aField('Number', 'total', { formulaData })
  const { show, server, store } = await openTestPage({ lists: [aList()], elements: [field] })
  const path = 'GET lists/:listAllId/elements/:elementAllId/reach'
  let asked = 0
  server.answer(path, () => ({ isLost: false, mayAdopt: asked++ > 0 }))
  const closed = show(<FormulaGap element={field} canChange />)
  await expect.poll(() => asked).toBe(1)
  const open = show(<FormulaGap element={field} canChange />)
  await expect.poll(() => open.querySelector('button')).not.toBeNull()
  expect(closed.querySelector('button')).toBeNull()
  expect(closed.textContent).toContain('may no longer read')
  await userEvent.click(open.querySelector('button') as HTMLElement)
  await expect.poll(() => document.querySelector('[role=alertdialog]')).not.toBeNull()
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => open.textContent).toBe('')
  expect((await store.element({ listId: 1, uuid: 'total' }).load()).formulaData).toMatchObject({ adopts: true })
})
