import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { text } from '#client/core'
import { anEntry } from '#shared/entries/testing'
import { openTestPage } from '../testing'

test('a reminder for an entry that the server does not know yet says so, and stays open', async () => {
  const listEntry = { ...anEntry('Logo'), id: undefined }
  const { application } = await openTestPage({ entries: [listEntry] })
  const toast = vi.spyOn(application.get('ToastService'), 'error')
  const dialogs = application.get('TavrikUiDialogService')
  const dialog = application.get('ReminderService').ReminderModal({ mode: 'add', listEntry, listId: 1 })
  void dialog.open({ mode: 'modal' }).catch(() => {})
  const content = () => document.querySelector('.tavrik-reminder-modal')
  await expect.poll(content).toBeTruthy()
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => toast.mock.calls.map(([title]) => title)).toEqual([text('ERRORS.NOT_AVAILABLE_OFFLINE.NAME')])
  expect(dialogs.openDialogContainers$.getValue()).toHaveLength(1)
})
