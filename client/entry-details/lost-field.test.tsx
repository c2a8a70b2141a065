import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { text } from '#client/core'
import type { List } from '#contract/lists'
import { aField, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../testing'

test.each([
  ['a line', 'Number', '42', 'input'],
  ['notes', 'Textfield', 'Call the printer', '[contenteditable=true], textarea'],
] as const)(
  '%s in a field that a colleague archives meanwhile is offered to its writer',
  async (_, type, typed, editor) => {
    const elements = [aField('Textfield', 'title', { isPrimary: true }), aField(type, 'extra')]
    const { application, store, server } = await openTestPage({ elements, entries: [anEntry('Logo')] })
    const toast = vi.spyOn(application.get('ToastService'), 'error')
    const [list] = Object.values(application.get('WorkspacesAndListsLiveCache').allListsById$.getValue())
    const listEntry = await store.entry({ listId: 1, uuid: 'Logo' }).load()
    void application
      .get('EntryService')
      .openEntryModal({ list: list as List, listEntry })
      .catch(() => {})
    const row = () => document.querySelector<HTMLElement>('.tavrik-entry-field')
    const value = () => row()?.querySelector<HTMLElement>('input, .tavrik-text-row__value')
    await expect.poll(value).toBeTruthy()
    await userEvent.click(value() as HTMLElement)
    await expect.poll(() => document.activeElement?.matches(editor)).toBe(true)
    await userEvent.keyboard(typed)
    expect(toast).not.toHaveBeenCalled()

    await server.doElsewhere(store.element({ listId: 1, uuid: 'extra' }).deprecate())
    await expect.poll(row).toBeNull()
    await expect
      .poll(() => toast.mock.calls.map(([title, options]) => [title, options?.message]))
      .toEqual([[text('CONTROLS.NOT_SAVED'), typed]])
  },
)
