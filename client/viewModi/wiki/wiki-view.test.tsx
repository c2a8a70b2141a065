import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ObservableValue, peek, text } from '#client/core'
import { taskFields } from '#shared/entries/testing'
import { makeTestContext } from '../../lists/testing'
import { openTestPage } from '../../testing'
import { WikiView } from './wiki-view'

test('a new page is asked for only once the text that is left is saved', async () => {
  const { application, store, show } = await openTestPage()
  const view = new (application.get('ViewModel'))(await store.listViews({ listId: 1 }).loadPreferred())
  const context = makeTestContext({ view, listElements$: ObservableValue(taskFields) }, store)
  show(<WikiView context={context} />)
  await page.getByRole('button', { name: 'Edit' }).click()
  await expect.element(page.getByRole('textbox', { name: 'Tasks' })).toHaveFocus()
  await userEvent.keyboard('Welcome')
  context.commands.createEntry()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Save' }).click()
  await expect.element(page.getByRole('textbox', { name: text('WIKI_VIEW.NEW_PAGE') })).toHaveFocus()
  await expect.poll(() => JSON.stringify(peek(view.settings$))).toContain('Welcome')
})
