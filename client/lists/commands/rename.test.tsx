import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { pressKey } from '#client/core'
import { aList } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

test('a new name is typed at once, before the code of its dialog is there, and takes the place of the old one', async () => {
  const list = aList({ id: 1, name: 'Rebrand' })
  const { application, store } = await openTestPage({ lists: [list] })
  const isDone = application.get('ListActionsService').renameList(list)
  await userEvent.keyboard('Errands{Enter}')
  expect(await isDone).toBe(true)
  expect(await store.list({ id: 1 }).load()).toMatchObject({ name: 'Errands' })
})

test('Escape takes the dialog back while its code is still on its way', async () => {
  const list = aList({ id: 1, name: 'Rebrand' })
  const { application } = await openTestPage({ lists: [list] })
  const isDone = application.get('ListActionsService').renameList(list)
  for (const key of [...'Bad', 'Escape']) pressKey(document.activeElement as Element, key)
  expect(await isDone).toBe(false)
})

test('the change says which name was seen, also when another one has come while the new one was typed', async () => {
  const list = aList({ id: 1, name: 'Rebrand' })
  const { application, store } = await openTestPage({ lists: [list] })
  const isDone = application.get('ListActionsService').renameList(list)
  await store.dispatch(store.list({ id: 1 }).update({ name: 'Relaunch' }))
  const dispatch = vi.spyOn(store, 'dispatch')
  await userEvent.keyboard('Errands{Enter}')
  await isDone
  const [[change] = []] = dispatch.mock.calls
  expect(change?.payload).toEqual({ name: 'Errands', base: { values: { name: 'Rebrand' } } })
})
