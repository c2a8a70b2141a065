/** Whoever writes without a pause, on a slow computer: the field that a press brings comes later than the words for it. */
import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { openApp } from './testing'

test('what is typed without a pause behind a press stands whole in the chat, the entries or the document that this opens', async () => {
  const app = await openApp()
  const mara = app.signIn()
  const jonas = await app.signIn(app.signInSample('jonas'))('GET auth/currentuser')
  const workspaceAllId = (await mara('POST workspaces', { name: 'Team' })).id
  await mara(
    'POST workspaces/:workspaceAllId/accesses',
    { uuid: createUUID(), userUUID: jonas.uuid },
    { workspaceAllId },
  )
  const { id: listAllId, shortId } = await mara(
    'POST workspaces/:workspaceAllId/lists',
    { name: 'Errands', resourceType: 'taskList' },
    { workspaceAllId },
  )
  const page = await app.visit(`/c/${shortId}`)
  const { keyboard } = page
  const openChats = page.getByRole('button', { name: 'Chats' }).first()
  await openChats.waitFor()
  const browser = await page.context().newCDPSession(page)
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 })

  /** In every chat, the newest first. */
  const readMessages = async () => {
    const { activities } = await mara('GET users/me/activities')
    return activities.flatMap(({ message }) => message ?? [])
  }
  const beginChat = async () => {
    await openChats.click()
    await page.getByRole('button', { name: 'New chat' }).click()
    await page.getByRole('searchbox').and(page.locator(':focus')).waitFor()
  }

  await beginChat()
  await keyboard.type(`${jonas.fullname}\nCan you take the invoice?\n`)
  await expect.poll(readMessages).toEqual(['Can you take the invoice?'])

  await beginChat()
  await page.getByText('New group chat').click()
  await keyboard.type('Bakers\nHello all of you, cake at four\n')
  await expect.poll(readMessages).toEqual(['Hello all of you, cake at four', 'Can you take the invoice?'])

  const readTitles = async () =>
    (await mara('POST lists/:listAllId/entries/filter', {}, { listAllId })).map(({ displayString }) => displayString)
  await page.getByRole('main').getByRole('button', { name: 'New task' }).first().click()
  await keyboard.type('Cups\nPlates\n')
  await expect.poll(readTitles).toEqual(['Cups', 'Plates'])

  // The kind, the name and the text of what is made.
  await page.getByRole('button', { name: 'Create', exact: true }).first().click()
  await keyboard.type('Document\nMinutes\nOpening day\nWhat we need')
  const text = page.locator('.tavrik-document__text')
  await expect.poll(() => text.locator('p').allInnerTexts()).toEqual(['Opening day', 'What we need'])
})
