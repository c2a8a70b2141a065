import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { viewTypes } from '#shared/views/view-types'
import { openTestPage } from '../../testing'
import { UserCalendarView } from './calendar-view'

test('what cards of a personal calendar show can be set in its menu, and is saved', async () => {
  const { show, server } = await openTestPage()
  const initialView = { id: 7, uuid: 'calendar', name: 'Calendar', type: viewTypes.USER_CALENDAR, settings: {} }
  show(<UserCalendarView initialView={initialView as never} />)
  const press = async (name: string) => {
    const find = () =>
      [...document.querySelectorAll('button, [role^=menuitem]')].findLast(
        element => element.getAttribute('aria-label') === name || element.textContent?.startsWith(name),
      )
    await expect.poll(find).toBeDefined()
    await userEvent.click(find() as Element)
  }
  for (const name of ['More', 'Settings', 'Picture', 'At the end']) await press(name)
  await userEvent.keyboard('{Escape}')
  const saved = () => server.actions.at(-1)?.payload
  await expect.poll(saved).toMatchObject({ settings: { badgeImagePosition: 'right' } })
})
