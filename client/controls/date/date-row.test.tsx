import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { EntryValues } from '#contract/entries'
import type { List } from '#contract/lists'
import { aField, anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

test('the date that a colleague chose while the dialog was open stays, or the server hears that it was not seen', async () => {
  const due = { due_date: '2031-05-06', due_hasTime: false } as EntryValues
  const elements = [aField('Textfield', 'title', { isPrimary: true }), aField('Date', 'due')]
  const { application, store, server } = await openTestPage({ elements, entries: [anEntry('Logo', due)] })
  const [list] = Object.values(application.get('WorkspacesAndListsLiveCache').allListsById$.getValue())
  const accessor = store.entry({ listId: 1, uuid: 'Logo' })
  const dialog = await application
    .get('EntryService')
    .getEntryDetailsDialog({ list: list as List, listEntry: await accessor.load() })
  void dialog.open().catch(() => {})
  const findDate = () => document.querySelector<HTMLElement>('.tavrik-date-row__date')
  const findInput = () => document.querySelector<HTMLInputElement>('.tavrik-ui-date-time-input input')
  const dispatch = vi.spyOn(store, 'dispatch')

  async function changeBoth(theirs: string, typed: string): Promise<void> {
    await expect.poll(findDate).toBeTruthy()
    findDate()?.click()
    await expect.poll(findInput).toBeTruthy()
    await server.doElsewhere(accessor.update({ due_date: theirs } as never))
    await expect.poll(async () => ((await accessor.load()) as EntryValues).due_date).toBe(theirs)
    findInput()?.select()
    await userEvent.keyboard(`${typed}{Enter}`)
    await expect.poll(findInput).toBeNull()
  }
  await changeBoth('2031-05-20', '')
  expect(dispatch).not.toHaveBeenCalled()
  await changeBoth('2031-05-22', '5/9/2031')
  await expect.poll(() => dispatch.mock.calls.length).toBe(1)
  expect(dispatch.mock.calls[0]?.[0]).toMatchObject({
    payload: { due_date: '2031-05-09', seen: { due_date: '2031-05-20' } },
  })
})
