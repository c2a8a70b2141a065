import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { List } from '#contract/lists'
import { aField, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

test('keys go on from the notes that were just saved or left, and a press elsewhere takes the focus along', async () => {
  const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Textfield', 'notes')]
  const { application, store } = await openTestPage({ elements, entries: [anEntry('Logo')] })
  const [list] = Object.values(application.get('WorkspacesAndListsLiveCache').allListsById$.getValue())
  const listEntry = await store.entry({ listId: 1, uuid: 'Logo' }).load()
  void application
    .get('EntryService')
    .openEntryModal({ list: list as List, listEntry })
    .catch(() => {})
  const value = () => document.querySelector<HTMLElement>('.tavrik-entry-field .tavrik-text-row__value')
  const isWriting = () => document.activeElement?.matches('[contenteditable=true], textarea')
  await expect.poll(value).toBeTruthy()
  value()?.focus()
  for (const keys of ['Call{Control>}{Enter}{/Control}', '{Escape}']) {
    await userEvent.keyboard('{Enter}')
    await expect.poll(isWriting).toBe(true)
    await userEvent.keyboard(keys)
    await expect.poll(value).toBeTruthy()
    expect(document.activeElement).toBe(value())
  }
  await userEvent.keyboard('{Enter}')
  await expect.poll(isWriting).toBe(true)
  const elsewhere = document.querySelector('.tavrik-ui-dialog button') as HTMLElement
  elsewhere.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, composed: true }))
  elsewhere.focus()
  await expect.poll(value).toBeTruthy()
  expect(document.activeElement).toBe(elsewhere)
})
