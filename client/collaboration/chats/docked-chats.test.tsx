import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { aList } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { DockedChats } from './docked-chats'

test('a chat that is back once there is room for it leaves the caret where people write', async () => {
  await page.viewport(1400, 800)
  const { application, show } = await openTestPage({ lists: [aList()] })
  await application.get('ChatService').initialLoad
  show(
    <>
      <input aria-label="Title" />
      <DockedChats />
    </>,
  )
  const message = page.getByRole('textbox', { name: /message/i })
  await application.get('DockedChatsService').openChatForResource({ listId: 1 })
  await expect.element(message).toHaveFocus()
  await page.getByLabelText('Title').click()
  await page.viewport(500, 800)
  await expect.element(message).not.toBeInTheDocument()
  await page.viewport(1400, 800)
  await expect.element(message).toBeVisible()
  await userEvent.keyboard('Logo')
  await expect.element(page.getByLabelText('Title')).toHaveValue('Logo')
})
