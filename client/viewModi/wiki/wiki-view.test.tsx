import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ObservableValue, peek, text } from '#client/core'
import { aField, anEntry, taskFields } from '#shared/entries/testing'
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

test('a page shows the photo of whoever began it', async () => {
  const author = aField('Created_by', 'author')
  const elements = [...taskFields, aField('Textfield', 'text'), author]
  const { application, store, show } = await openTestPage({
    user: { imageLink: 'mara-photo', isImagePreferred: true },
    elements,
    entries: [
      anEntry('Welcome', { displayString: 'Welcome', created_by: 1, created_by_displayname: 'Mara Lindqvist' }),
    ],
  })
  const view = new (application.get('ViewModel'))(await store.listViews({ listId: 1 }).loadPreferred())
  view.setElementConfig(author, { isHidden: false })
  const context = makeTestContext({ view, listElements$: ObservableValue(elements) }, store)
  const urls = application.get('TavrikUrlService')
  const address = { name: urls.getEntryStateName(), params: { entryAllId: 'Welcome' } }
  Object.assign(urls, { state$: ObservableValue(address) })
  const place = show(<WikiView context={context} />)
  await expect
    .poll(() => place.querySelector('.tavrik-wiki__info img')?.getAttribute('src') ?? '', { timeout: 5000 })
    .toContain('mara-photo')
})
