import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { aField, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../testing'

test.each([
  ['a line', 'Number', 'number', '42', 'input'],
  ['notes', 'Textfield', 'text', 'Call the printer', '[contenteditable=true], textarea'],
] as const)(
  '%s in a field that a colleague archives meanwhile is handed to the store',
  async (_, type, key, typed, editor) => {
    const elements = [aField('Textfield', 'title', { isPrimary: true }), aField(type, 'extra')]
    const { application, store, server, openEntry } = await openTestPage({ elements, entries: [anEntry('Logo')] })
    const toasts = application.get('ToastService')
    const toast = vi.spyOn(toasts, 'create')
    const dispatch = vi.spyOn(store, 'dispatch')
    openEntry(await store.entry({ listId: 1, uuid: 'Logo' }).load())
    const row = () => document.querySelector<HTMLElement>('.tavrik-entry-field')
    const value = () => row()?.querySelector<HTMLElement>('input, .tavrik-text-row__value')
    await expect.poll(value).toBeTruthy()
    await userEvent.click(value() as HTMLElement)
    await expect.poll(() => document.activeElement?.matches(editor)).toBe(true)
    await userEvent.keyboard(typed)
    expect(toast).not.toHaveBeenCalled()

    await server.doElsewhere(store.element({ listId: 1, uuid: 'extra' }).deprecate())
    await expect.poll(row).toBeNull()
    // The store tells of it, once the server has left it out.
    const saved = () => JSON.stringify(dispatch.mock.calls.map(([{ payload }]) => payload))
    await expect.poll(saved).toContain(`"extra_${key}":`)
    expect(saved()).toContain(typed)
    expect(toast).not.toHaveBeenCalled()
  },
)
