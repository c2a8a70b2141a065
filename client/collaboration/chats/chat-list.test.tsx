import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { ObservableValue } from '#client/core'
import { TavrikError } from '#shared/errors/errors'
import { openTestPage } from '../../testing'
import { ChatList } from './chat-list'

test('a search that fails is no "nothing found", and can be tried again', async () => {
  const { server, show } = await openTestPage()
  let isAway = true
  server.answer('GET users', () => {
    if (isAway) throw new TavrikError('UNKNOWN_ERROR')
    return { users: [] }
  })
  server.answer('GET users/me/activities', () => ({ activities: [], thereAreMoreResults: false, total: 0, skipped: 0 }))
  show(<ChatList chats$={ObservableValue([])} />)
  const nothing = page.getByText('Nothing found')
  await page.getByPlaceholder('Search chats and messages').fill('budget')
  await expect.element(page.getByRole('alert')).toBeVisible()
  await expect.element(nothing).not.toBeInTheDocument()
  isAway = false
  await page.getByRole('alert').getByRole('button', { name: 'Try again' }).click()
  await expect.element(nothing).toBeVisible()
})
