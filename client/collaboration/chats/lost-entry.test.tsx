/*
 * Checks what becomes of a chat kept in the user settings when its entry can't be loaded. The
 * order matters: the first half needs a server that answers, the second cuts it off.
 */
import { expect, test } from 'vitest'
import type { ChatSettings } from '#shared/settings/settings'
import { openTestPage } from '../../testing'

test('the chat of a deleted entry is given up, and one that can’t be loaded now is kept', async () => {
  const { application, server } = await openTestPage()
  const chats = application.get('ChatService')
  const { getUserSettings, updateUserSettings } = application.get('AuthenticationService')
  await chats.initialLoad
  const keep = (uuid: string) =>
    updateUserSettings({ chats: [{ uuid, listId: 1, listEntryUuid: uuid } as ChatSettings] })
  const stored = () => (getUserSettings().chats ?? []).map(({ uuid }) => uuid)

  await keep('deleted')
  await expect.poll(stored).toEqual([])

  server.cut(true)
  await keep('later')
  await expect.poll(() => chats.findChat({ listId: 1, listEntryUuid: 'later' })?.error).toBeTruthy()
  // Looked at only after the error has shown; before that the chat would still be stored in either
  // case.
  expect(stored()).toEqual(['later'])
})
