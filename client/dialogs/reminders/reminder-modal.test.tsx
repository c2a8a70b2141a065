import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { anEntry } from '#shared/entries/testing'
import { openTestPage } from '../../testing'

test('a press elsewhere keeps the reminder whose day was chosen, and adds none that was only looked at', async () => {
  const listEntry = { ...anEntry('Logo'), id: 7 }
  const { application } = await openTestPage({ entries: [listEntry] })
  const dispatch = vi.spyOn(application.get('TavrikStore'), 'dispatch').mockResolvedValue({} as never)
  const findDay = () => document.querySelector('.tavrik-reminder-modal [aria-current=date]')
  const openAndLeave = async (choose: () => Promise<void>) => {
    const dialog = application.get('ReminderService').ReminderModal({ mode: 'add', listEntry, listId: 1 })
    const ended = dialog.open({ mode: 'modal' }).catch(() => {})
    await expect.poll(findDay).not.toBeNull()
    await choose()
    const pressElsewhere = () => {
      document.body.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
      document.body.click()
      return findDay()
    }
    // Right after it has opened, presses are none of its business.
    await expect.poll(pressElsewhere).toBeNull()
    await ended
  }
  await openAndLeave(async () => {})
  expect(dispatch).not.toHaveBeenCalled()
  await openAndLeave(() => userEvent.click(findDay() as Element))
  expect(dispatch).toHaveBeenCalledOnce()
})
