import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { ObservableValue, peek } from '#client/core'
import type { EntryValues, FilterTree } from '#contract/entries'
import { aList, taskFields } from '#shared/entries/testing'
import { openTestPage } from '../../../testing'
import { AddItemControl } from './add-item-control'

/** Entries are made once `isReady` has come. */
async function open(isReady: Promise<void> = Promise.resolve(), filter: FilterTree | null = null) {
  const opened = await openTestPage()
  const place = opened.show(
    <AddItemControl
      list$={ObservableValue(aList())}
      createListEntryPrototype={({ text }) => isReady.then(() => ({ title_text: text }) as object)}
      filter={() => filter}
    />,
  )
  const field = place.querySelector('textarea') as HTMLTextAreaElement
  await userEvent.click(field)
  /** In the order in which they were made. */
  const titles = () =>
    opened.server.actions.flatMap(({ action, payload }) =>
      action === 'CREATE_LIST_ENTRY' ? (payload as EntryValues).title_text : [],
    )
  const paste = async (pasted: string) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', pasted)
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
    // What the browser does with a paste that a person makes.
    field.value += pasted
    field.dispatchEvent(new InputEvent('input', { bubbles: true }))
  }
  return { ...opened, field, titles, paste }
}

test('each Enter makes an entry, also while the ones before it are on their way', async () => {
  const { field, titles } = await open()
  await userEvent.keyboard('Milk{Enter}Bread{Enter}Eggs{Enter}{Enter}')
  await expect.poll(titles).toEqual(['Milk', 'Bread', 'Eggs'])
  expect(field.value).toBe('')
})

test('the plus begins an entry, as the rest of the line does', async () => {
  const { field, titles } = await open()
  field.blur()
  await userEvent.click(field.parentElement?.querySelector('svg') as SVGElement)
  await userEvent.keyboard('Milk{Enter}')
  await expect.poll(titles).toEqual(['Milk'])
})

test('Done above a phone’s keyboard adds what was typed, and merely leaving the line keeps it there', async () => {
  const { field, titles } = await open()
  await userEvent.keyboard('Milk')
  field.dispatchEvent(new Event('tavrik-typing-done', { bubbles: true }))
  await expect.poll(titles).toEqual(['Milk'])
  await userEvent.keyboard('Bread')
  field.blur()
  await new Promise(requestAnimationFrame)
  expect(field.value).toBe('Bread')
  expect(titles()).toEqual(['Milk'])
})

test('a text that could not be saved is there again, and no later one is overwritten by it', async () => {
  let resolve = () => {}
  const promise = new Promise<void>(release => {
    resolve = release
  })
  const { application, fillDisk, field, titles } = await open(promise)
  fillDisk(true)
  await userEvent.keyboard('Milk{Enter}Br')
  resolve()
  const { toasts$ } = application.get('ToastService')
  await expect.poll(() => peek(toasts$).map(({ message }) => message)).toContain('Milk')
  expect(field.value).toBe('Br')
  await userEvent.keyboard('ead{Enter}')
  await expect.poll(() => field.value).toBe('Bread')
  fillDisk(false)
  await userEvent.keyboard('{Enter}')
  await expect.poll(titles).toEqual(['Bread'])
})

test('pasted lines become entries when the person says so, stand in their order, and go with one undo', async () => {
  const { field, store, paste } = await open()
  const titles = async () =>
    (await store.entries({ listId: 1 }).load({ orderBy: [{ column: 'sortOrder', direction: 'asc' }] })).map(
      ({ title_text }) => title_text,
    )
  await paste('Milk\nBread\n\nEggs')
  await expect.poll(() => document.querySelector('.tavrik-button--primary, .ui-button--primary')).not.toBeNull()
  await userEvent.click(document.querySelector('.tavrik-button--primary, .ui-button--primary') as Element)
  await expect.poll(titles).toEqual(['Milk', 'Bread', 'Eggs'])
  expect(field.value).toBe('')
  await store.whenChangesAreNoted()
  await store.undo()
  await expect.poll(titles).toEqual([])
})

test('one cell of a spreadsheet comes without the quotes around its lines', async () => {
  const { field } = await open()
  field.focus()
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/html', '<table><tr><td>Bread<br>and rolls</td></tr></table>')
  clipboardData.setData('text/plain', '"Bread\nand rolls"\r\n')
  field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  expect(field.value).toBe('Bread\nand rolls')
})

test('an entry made among those of the user is theirs, too', async () => {
  const people = taskFields.find(({ uuid }) => uuid === 'people')
  const isMine = { elementId: people?.id, modus: 'containsCurrentUser' } as const
  const { server } = await open(undefined, { AND: { TERMS: [isMine] } } as FilterTree)
  await userEvent.keyboard('Milk{Enter}')
  const made = () => server.actions.find(({ action }) => action === 'CREATE_LIST_ENTRY')?.payload
  await expect.poll(made).toMatchObject({ title_text: 'Milk', people_persons: [1] })
})
