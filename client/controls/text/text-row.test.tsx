/*
 * Drives the text row with real keys in a browser: how editing ends, where the focus goes
 * afterwards and what is stored.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { aField, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

/**
 * Hands out functions instead of elements, because the row swaps its value for an editor and back,
 * and an element found earlier would be stale.
 */
async function openNotes() {
  const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Textfield', 'notes')]
  const { store, openEntry } = await openTestPage({ elements, entries: [anEntry('Logo')] })
  openEntry(await store.entry({ listId: 1, uuid: 'Logo' }).load())
  const value = () => document.querySelector<HTMLElement>('.tavrik-entry-field .tavrik-text-row__value')
  const button = () => value()?.querySelector('button')
  const isWriting = () => document.activeElement?.matches('[contenteditable=true], textarea')
  await expect.poll(value).toBeTruthy()
  button()?.focus()
  return { value, button, isWriting, loadEntry: () => store.entry({ listId: 1, uuid: 'Logo' }).load() }
}

test('Escape on the question whether to save leads back to what was written', async () => {
  const { value, isWriting } = await openNotes()
  await userEvent.keyboard('{Enter}')
  await expect.poll(isWriting).toBe(true)
  await userEvent.keyboard('Call{Escape}')
  const question = page.getByRole('alertdialog')
  await expect.element(question).toBeVisible()
  const askedAt = performance.now()
  await expect.poll(() => performance.now()).toBeGreaterThan(askedAt + 500)
  await userEvent.keyboard('{Escape}')
  await expect.element(question).not.toBeInTheDocument()
  await expect.poll(isWriting).toBe(true)
  // Typing goes on without a new start, so "Call Lena" proves that both the draft and the caret
  // outlived the question.
  await userEvent.keyboard(' Lena{Control>}{Enter}{/Control}')
  await expect.poll(() => value()?.textContent).toBe('Call Lena')
})

test('keys go on from the notes that were just saved or left, and a press elsewhere takes the focus along', async () => {
  const { value, button, isWriting } = await openNotes()
  // The first round saves. The second changes nothing, so Escape closes the editor without asking.
  for (const keys of ['Call{Control>}{Enter}{/Control}', '{Escape}']) {
    await userEvent.keyboard('{Enter}')
    await expect.poll(isWriting).toBe(true)
    await userEvent.keyboard(keys)
    await expect.poll(value).toBeTruthy()
    expect(document.activeElement).toBe(button())
  }
  await userEvent.keyboard('{Enter}')
  await expect.poll(isWriting).toBe(true)
  const elsewhere = document.querySelector('.tavrik-ui-dialog button') as HTMLElement
  // `focus()` alone fires no pointer event, and the row ends its editing on `pointerdown` at the
  // document. The event has to bubble to get there.
  elsewhere.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, composed: true }))
  elsewhere.focus()
  await expect.poll(value).toBeTruthy()
  expect(document.activeElement).toBe(elsewhere)
})

test('who ends with Enter, as in a number, stores no empty line that would make another group of the text', async () => {
  const { value, isWriting, loadEntry } = await openNotes()
  await userEvent.keyboard('{Enter}')
  await expect.poll(isWriting).toBe(true)
  // The text typed ends in a line break, "one end\n". Saving cuts that one and keeps the break
  // between the two lines.
  await userEvent.keyboard('Two lines,{Enter}one end{Enter}{Control>}{Enter}{/Control}')
  await expect.poll(() => value()?.textContent).toContain('one end')
  // Read from the store, since the drawn text would not show a trailing line break.
  expect(await loadEntry()).toMatchObject({ notes_text: 'Two lines,\none end' })
})
