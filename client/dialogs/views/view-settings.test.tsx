import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { ListView } from '#contract/views'
import { reasonsToCloseDialog } from '#shared/constants/data-model/dialogs'
import { aList } from '#shared/entries/testing'
import { viewTypes } from '#shared/views/view-types'
import { openTestPage } from '../../testing'

const record = {
  uuid: 'view',
  listId: 1,
  name: 'Table',
  type: viewTypes.TABLE,
  isPublic: true,
  settings: { frozen: 1 },
}

async function open(values: Partial<ListView> = {}) {
  const stored = { ...record, ...values } as ListView
  const page = await openTestPage({ views: [stored] })
  const { application, store } = page
  const view = new (application.get('ViewModel'))(stored)
  onTestFinished(view.onChange(() => {}))
  const dialog = application
    .get('TavrikUiDialogService')
    .createDialog('ViewSettingsDialog', { view, list: aList() }, { mode: 'modal' })
  const closed = Promise.allSettled([dialog.open()])
  await expect.poll(() => document.querySelector('[role=dialog] input')).not.toBeNull()
  return { ...page, view, dialog, closed, stored: store.listView({ listId: 1, uuid: 'view' }) }
}

test('cancelling takes back what was chosen here, and nothing that others have saved meanwhile', async () => {
  const { server, view, dialog, closed, stored } = await open()
  view.extendSettings({ frozen: 3 })
  await server.doElsewhere(stored.update({ isPublic: false, settings: { frozen: 1, color: 'red' } }))
  await expect.poll(() => view.getSettings()).toEqual({ frozen: 3, color: 'red' })
  await dialog.cancel(reasonsToCloseDialog.cancelButtonClicked)
  await closed
  expect(view).toMatchObject({ isPublic: false, settings: { frozen: 1, color: 'red' } })
})

test('whoever saves other settings leaves the name that somebody else has given', async () => {
  const { server, view, dialog, closed, stored } = await open()
  view.extendSettings({ frozen: 3 })
  await server.doElsewhere(stored.update({ name: 'Sprint' }))
  await expect.poll(() => view.name).toBe('Sprint')
  await dialog.submit()
  await closed
  expect(await stored.load()).toMatchObject({ name: 'Sprint', settings: { frozen: 3 } })
})

test('a form is hidden from everybody else only once its maker knows that its link ends', async () => {
  const { dialog, closed, stored } = await open({ type: viewTypes.FORM, userId: 1 })
  const press = async (name: string) => {
    const find = () =>
      [...document.querySelectorAll('button, label')].findLast(({ textContent }) => textContent === name)
    await expect.poll(find).toBeDefined()
    await userEvent.click(find() as Element)
  }
  await press('Everybody in this list sees it')
  void dialog.submit()
  await press('Cancel')
  // The next question has the same buttons.
  await expect.poll(() => document.querySelector('[role=alertdialog]')).toBeNull()
  expect(await stored.load()).toMatchObject({ isPublic: true })
  void dialog.submit()
  await press('Continue')
  await closed
  expect(await stored.load()).toMatchObject({ isPublic: false })
})
