import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { aList } from '#shared/entries/testing'
import { openTestPage } from '../../testing'
import { ChatsButton } from './chats-button'
import { DockedChats } from './docked-chats'

async function openBeside(label: string) {
  await page.viewport(1400, 800)
  const { application, show } = await openTestPage({ lists: [aList()] })
  await application.get('ChatService').initialLoad
  show(
    <>
      <input aria-label={label} />
      <ChatsButton />
      <DockedChats />
    </>,
  )
  return { application, field: page.getByLabelText(label), message: page.getByRole('textbox', { name: /message/i }) }
}

test('a chat that is back once there is room for it leaves the caret where people write', async () => {
  const { application, field, message } = await openBeside('Title')
  await application.get('DockedChatsService').openChatForResource({ listId: 1 })
  await expect.element(message).toHaveFocus()
  await field.click()
  await page.viewport(500, 800)
  await expect.element(message).not.toBeInTheDocument()
  await page.viewport(1400, 800)
  await expect.element(message).toBeVisible()
  await userEvent.keyboard('Logo')
  await expect.element(field).toHaveValue('Logo')
})

test('a chat that shows what a passage is about leaves the caret in the text, also when it is opened again', async () => {
  const { application, field, message } = await openBeside('Text')
  await field.click()
  for (const [typed, value] of [
    ['Bingo', 'Bingo'],
    [' cards', 'Bingo cards'],
  ] as const) {
    await application
      .get('OpenChatService')
      .openChatOverlayAndHighlightActivity({ listId: 1, activityUUID: 'Question' }, { leavesCaret: true })
    await expect.element(message).toBeVisible()
    await userEvent.keyboard(typed)
    await expect.element(field).toHaveValue(value)
    await page.getByRole('button', { name: 'Close' }).first().click()
    await expect.element(message).not.toBeInTheDocument()
    await field.click()
  }
})

test.each([
  ['alone', false],
  ['beside a chat', true],
])('whoever opens all chats by a key goes on there, and Escape leads back: %s', async (_, hasChat) => {
  const { application, field } = await openBeside('Title')
  const docked = application.get('DockedChatsService')
  docked.undockChatForResource({ listId: 1 })
  if (hasChat) {
    await docked.openChatForResource({ listId: 1 })
    await expect.element(page.getByRole('textbox', { name: /message/i })).toHaveFocus()
  }
  const opener = page.getByRole('button', { name: 'Chats' }).first()
  const newChat = page.getByRole('button', { name: 'New chat' })
  // The second time it stands open already.
  for (const _press of ['first', 'second']) {
    await field.click()
    await userEvent.keyboard('{Tab}{Enter}')
    await expect.poll(() => document.activeElement?.className).toBe('tavrik-docked-chat__title')
  }
  await userEvent.keyboard('{Tab}')
  await expect.element(newChat).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(newChat).not.toBeInTheDocument()
  await expect.element(opener).toHaveFocus()
})

test('all chats that a click opens stay when Escape is pressed in them', async () => {
  await openBeside('Title')
  await page.getByRole('button', { name: 'Chats' }).first().click()
  const search = page.getByRole('searchbox')
  await search.click()
  await userEvent.keyboard('{Escape}')
  await expect.element(search).toHaveFocus()
})
