/*
 * Draws the chat list in a browser against a test server and checks what it says about failures
 * and about silent chats. The first two tests share a pattern: a flag makes one request fail, the
 * failure is awaited on screen, then the flag is turned and the right content has to appear. The
 * third needs no answers from the server, as it passes its chats in directly.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { ObservableValue } from '#client/core'
import { activityTypes } from '#shared/constants/data-model/activities'
import { aList } from '#shared/entries/testing'
import { TavrikError } from '#shared/errors/errors'
import { getDefaultChatSettings } from '#shared/settings/settings'
import { openTestPage } from '../../testing'
import type { Chat } from './chat'
import { ChatList } from './chat-list'

test('a search that fails is no "nothing found", and can be tried again', async () => {
  const { server, show } = await openTestPage()
  let isAway = true
  // Only the search for people fails, while the one for messages succeeds with nothing. Half an
  // answer must already count as a failure.
  server.answer('GET users', () => {
    if (isAway) throw new TavrikError('UNKNOWN_ERROR')
    return { users: [] }
  })
  server.answer('GET users/me/activities', () => ({ activities: [], thereAreMoreResults: false, total: 0, skipped: 0 }))
  show(<ChatList chats$={ObservableValue([])} />)
  const nothing = page.getByText('Nothing found')
  await page.getByPlaceholder('Search chats and messages').fill('budget')
  await expect.element(page.getByRole('alert')).toBeVisible()
  // Checked only after the alert is visible. Earlier it would pass simply because the search was
  // still under way.
  await expect.element(nothing).not.toBeInTheDocument()
  isAway = false
  await page.getByRole('alert').getByRole('button', { name: 'Try again' }).click()
  await expect.element(nothing).toBeVisible()
})

test('a last message that got lost is no "No messages yet", and comes by itself', async () => {
  const { TYPE, CREATED_IN } = activityTypes
  const said = { type: TYPE.COMMENT, created_in: CREATED_IN.LIST, listId: 1, userId: 1, message: 'See you at nine' }
  const activity = { ...said, id: 1, uuid: 'said', created_at: '2031-03-03T10:00:00.000Z' }
  let isAway = true
  const { application, server, show } = await openTestPage({
    lists: [aList()],
    // Too long for this device: only the server knows what was said there.
    more: step =>
      step.set('LIST_SYNCHRONIZATION', { listId: 1 }, {
        listId: 1,
        deactivated_at: '2031-03-01T10:00:00.000Z',
      } as never),
  })
  // As the list is not kept on this device, its last message has to come from this answer, which
  // fails until the flag is turned.
  server.answer('GET lists/:listAllId/activities', () => {
    if (isAway) throw new TavrikError('UNKNOWN_ERROR')
    return { activities: [activity], thereAreMoreResults: false, total: 1, skipped: 0 } as never
  })
  show(<ChatList chats$={application.get('ChatService').chats$} />)
  await expect.element(page.getByText('This could not be loaded')).toBeVisible()
  isAway = false
  // The connection is lost and comes back, and nothing is pressed: the message has to be fetched
  // again without the user's help.
  server.cut(true)
  server.cut(false)
  await expect.element(page.getByText('See you at nine')).toBeVisible()
})

test('lists in which nobody has written stand last, but for those that are pinned', async () => {
  const { show } = await openTestPage()
  // Later spreads win, so `more` can override both the default settings and the silent state given
  // here.
  const chat = (name: string, more: Partial<Chat> = {}): Chat => ({
    ...getDefaultChatSettings(),
    ...{ uuid: name, listId: 1, list: aList({ name }), isWrittenIn: false, ...more },
  })
  const chats = [chat('Silent'), chat('Pinned', { pinned_at: '2031-03-04' }), chat('Joined', { isWrittenIn: true })]
  const shown = show(<ChatList chats$={ObservableValue(chats)} />)
  // The selector takes headings and chat titles together in document order, so one array shows
  // which chats stand above the heading and which below.
  const read = () => [...shown.querySelectorAll('h3, .tavrik-chat-list__title')].map(({ textContent }) => textContent)
  await expect.poll(read).toEqual(['Pinned', 'Joined', 'Nothing written yet', 'Silent'])
})
