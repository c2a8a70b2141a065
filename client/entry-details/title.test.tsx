import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { typedInVain } from '#client/ui'
import { aField, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../testing'

test('what is typed on behind the Enter that ends the title of an entry is offered, and the focus is on the title', async () => {
  const elements = [aField('Textfield', 'title', { isPrimary: true })]
  const { store, openEntry } = await openTestPage({ elements, entries: [anEntry('Logo')] })
  openEntry(await store.entry({ listId: 1, uuid: 'Logo' }).load())
  const title = () => document.querySelector<HTMLElement>('[aria-label="Edit title"]')
  await expect.poll(title).toBeTruthy()
  title()?.focus()
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => document.activeElement?.matches('.tavrik-inline-edit-input')).toBe(true)
  const offered = new Promise(resolve => addEventListener(typedInVain, resolve, { once: true }))
  // On a busy machine there are pauses between the keys.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  await userEvent.keyboard(' and sign{Enter}')
  await expect.poll(() => document.activeElement === title()).toBe(true)
  await userEvent.keyboard('Ask for three colours')
  vi.advanceTimersByTime(1000)
  expect(await offered).toMatchObject({ detail: 'Ask for three colours' })
  expect(document.activeElement).toBe(title())
})

test('a title is written on from its button, also by words with spaces', async () => {
  const elements = [aField('Textfield', 'title', { isPrimary: true })]
  const { store, openEntry } = await openTestPage({ elements, entries: [anEntry('Logo')] })
  openEntry(await store.entry({ listId: 1, uuid: 'Logo' }).load())
  const title = () => document.querySelector<HTMLElement>('[aria-label="Edit title"]')
  await expect.poll(title).toBeTruthy()
  title()?.focus()
  await userEvent.keyboard(', in blue')
  expect(document.activeElement?.textContent).toBe(', in blue')
})
