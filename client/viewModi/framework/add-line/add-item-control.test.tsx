import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { applicationScope, ObservableValue, peek, setTexts } from '#client/core'
import type { ListEntry } from '#contract/entries'
import coreTexts from '#localization/en/core.json'
import uiTexts from '#localization/en/ui.json'
import texts from '#localization/en/viewModi.framework.json'
import { pageServices, show } from '../../../core/testing'
import { aList, fakeStore } from '../../../lists/testing'
import confirms from '../../../ui/confirm/tavrik.ui.module'
import { withDialogs } from '../../../ui/dialog/testing'
import '../../../ui/styles/layers.css'
import toasts from '../../../ui/toast/tavrik.ui.module'
import { AddItemControl } from './add-item-control'
import { splitPastedLines } from './pasted-lines'

/** Entries are made once `isReady` has come. */
async function open(isReady: Promise<void> = Promise.resolve()) {
  setTexts({ ...coreTexts, ...uiTexts, ...texts })
  const fake = fakeStore()
  const application = withDialogs(pageServices())
  application.add([toasts, confirms])
  application.provide('TavrikStore', fake.store)
  const place = show(
    <AddItemControl
      list$={ObservableValue(aList())}
      createListEntryPrototype={({ text }) => isReady.then(() => ({ title_text: text }) as object)}
    />,
    applicationScope(application),
  )
  const field = place.querySelector('textarea') as HTMLTextAreaElement
  await userEvent.click(field)
  const titles = () => [...fake.entries.values()].map(entry => (entry as ListEntry & { title_text: string }).title_text)
  const paste = async (pasted: string) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', pasted)
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
    // What the browser does with a paste that a person makes.
    field.value += pasted
    field.dispatchEvent(new InputEvent('input', { bubbles: true }))
  }
  return { ...fake, application, field, titles, paste }
}

test('each Enter makes an entry, also while the ones before it are on their way', async () => {
  const { field, titles } = await open()
  await userEvent.keyboard('Milk{Enter}Bread{Enter}Eggs{Enter}{Enter}')
  await expect.poll(titles).toEqual(['Milk', 'Bread', 'Eggs'])
  expect(field.value).toBe('')
})

test('a text that could not be saved is there again, and no later one is overwritten by it', async () => {
  let resolve = () => {}
  const promise = new Promise<void>(release => {
    resolve = release
  })
  const { application, faults, field, titles } = await open(promise)
  faults.save = new Error('The disk is full')
  await userEvent.keyboard('Milk{Enter}Br')
  resolve()
  const { toasts$ } = application.get('ToastService')
  await expect.poll(() => peek(toasts$).map(({ message }) => message)).toEqual(['Milk'])
  expect(field.value).toBe('Br')
  await userEvent.keyboard('ead{Enter}')
  await expect.poll(() => field.value).toBe('Bread')
  faults.save = undefined
  await userEvent.keyboard('{Enter}')
  await expect.poll(titles).toEqual(['Bread'])
})

test('pasted lines become entries when the person says so, and only where nothing else was typed', async () => {
  const { field, titles, paste } = await open()
  await paste('Milk\nBread\n\nEggs')
  await expect.poll(() => document.querySelector('.tavrik-button--primary, .ui-button--primary')).not.toBeNull()
  await userEvent.click(document.querySelector('.tavrik-button--primary, .ui-button--primary') as Element)
  await expect.poll(titles).toEqual(['Milk', 'Bread', 'Eggs'])
  expect(field.value).toBe('')
})

test.each([
  ['Milk\r\nBread\n \nEggs ', ['Milk', 'Bread', 'Eggs']],
  ['- Milk\n  two litres\n- Bread', ['Milk\n  two litres', 'Bread']],
  ['one line', ['one line']],
])('%j has the entries %j', (pasted, entries) => expect(splitPastedLines(pasted)).toEqual(entries))
