import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { openApp } from './testing'

type App = Awaited<ReturnType<typeof openApp>>
/** What scripts of others find in the page. */
type Api = { router: { goToState(name: string, params: object): void } }

const composer = (page: Page) => page.getByRole('textbox', { name: 'Message' })
const textsIn = (page: Page) => page.locator('.tavrik-chat__text').allInnerTexts()

/** The private chat of Mara and Jonas, who know each other from a list. */
async function openPrivateChat(app: App) {
  const mara = app.signIn()
  const jonas = app.signIn(app.signInSample('jonas'))
  const { id: jonasId, uuid: userUUID } = await jonas('GET auth/currentuser')
  const workspaceAllId = (await mara('POST workspaces', { name: 'Team' })).id
  await mara('POST workspaces/:workspaceAllId/accesses', { uuid: createUUID(), userUUID }, { workspaceAllId })
  const { id, shortId } = await mara('POST users/me/chats', { targetUserId: jonasId })
  return { mara, jonas, jonasId, workspaceId: id as number, address: `/w/${shortId}` }
}

test('two people write to each other: one sees the other typing, what is new, and what was read, in all tabs', async () => {
  const app = await openApp()
  const { address } = await openPrivateChat(app)
  const mara = await app.visit(address)
  await composer(mara).fill('Is the wordmark ready?')
  await mara.keyboard.press('Enter')

  const jonas = await app.visitAs('jonas', '/home')
  const otherTab = await jonas.context().newPage()
  await otherTab.goto(`${app.url}/home`)
  const newsIn = (page: Page) => page.getByRole('button', { name: 'Chats' }).first().locator('.ui-count')
  // The message, and that a folder was shared with him.
  await newsIn(otherTab).filter({ hasText: /^2$/ }).waitFor()

  await jonas.bringToFront()
  await jonas.getByRole('button', { name: 'Chats' }).first().click()
  // The window's code comes with the first chat that is opened in it, and he begins before.
  await jonas.route(/chat-view/, route => setTimeout(() => void route.continue(), 500))
  await jonas.locator('.tavrik-chat-list__chat', { hasText: 'Is the wordmark ready?' }).click()
  await jonas.keyboard.type('Nearly')
  await jonas.getByText('Mara Lindqvist started this chat').waitFor()
  await mara.getByRole('img', { name: 'Read', exact: true }).waitFor()
  await newsIn(otherTab).filter({ hasText: /^1$/ }).waitFor()

  // It is told for two seconds only.
  await Promise.all([
    mara.getByRole('status').getByText('is typing').waitFor(),
    composer(jonas).pressSequentially(' done'),
  ])
  await jonas.keyboard.press('Enter')
  await expect.poll(() => textsIn(mara)).toEqual(['Is the wordmark ready?', 'Nearly done'])

  // Whoever comes back to what he had begun goes on behind it.
  await composer(mara).fill('See')
  await mara.reload()
  await expect.poll(() => composer(mara).evaluate(field => field === document.activeElement)).toBe(true)
  await mara.keyboard.type(' you')
  expect(await composer(mara).innerText()).toBe('See you')
})

test('from a message in the middle of a thousand, paging both ways shows each once and moves nothing, while new ones arrive', async () => {
  const app = await openApp()
  const { jonas, jonasId, workspaceId, address } = await openPrivateChat(app)
  const uuids = Array.from({ length: 1000 }, createUUID)
  const user = await jonas('GET auth/currentuser')
  expect(user.id).toBe(jonasId)
  await app.runtime.writeAs({ user })(({ act }) => {
    for (const [index, uuid] of uuids.entries())
      act('CREATE_WORKSPACE_COMMENT', { workspaceId, uuid }, { message: `Message ${index}` })
    return { result: null }
  })
  const page = await app.visit(`${address}?activity=${uuids[500]}`)
  await page.locator('.tavrik-chat-row--highlighted', { hasText: 'Message 500' }).waitFor()
  // Whoever loads the page anew goes on with what is new.
  await expect.poll(() => page.url()).toBe(app.url + address)

  let written = 1000
  const write = () =>
    jonas(
      'POST users/me/workspaces/:workspaceAllId/activities',
      { message: `Message ${written++}` },
      { workspaceAllId: workspaceId },
    )
  const numbers = async () => (await textsIn(page)).map(text => Number(text.split(' ')[1]))
  const isWhole = (shown: number[]) => shown.every((number, index) => number === (shown[0] as number) + index)
  const messages = page.locator('.tavrik-chat__messages')
  /** Where a message in sight stands, before and after the pages around it have come. */
  async function scroll(by: number): Promise<void> {
    await messages.evaluate((element, by) => element.scrollBy({ top: by }), by)
    const inSight = await messages.evaluateHandle(element => {
      const { top, height } = element.getBoundingClientRect()
      const isBelowMiddle = (row: Element) => row.getBoundingClientRect().top >= top + height / 2
      return [...element.querySelectorAll('[activity-uuid]')].find(isBelowMiddle) as Element
    })
    const place = () => inSight.evaluate(row => (row.isConnected ? row.getBoundingClientRect().top : Number.NaN))
    const before = await place()
    await write()
    await page.waitForTimeout(150)
    // Browsers scroll by whole pixels.
    expect(Math.abs((await place()) - before)).toBeLessThan(2)
    expect(isWhole(await numbers())).toBe(true)
  }
  while ((await numbers())[0] !== 0) await scroll(-1500)
  while (((await numbers()).at(-1) as number) < 1000) await scroll(1500)
  await page.getByRole('button', { name: 'To the newest message' }).click()
  await expect.poll(async () => (await numbers()).at(-1)).toBe(written - 1)
  expect(isWhole(await numbers())).toBe(true)
})

test('on a phone the address of a list opens its chat once, and the same link opens it again', async () => {
  const app = await openApp()
  const ask = app.signIn()
  const workspaceAllId = (await ask('POST workspaces', { name: 'Home' })).id
  const errands = { name: 'Errands', resourceType: 'taskList' } as const
  const { shortId } = await ask('POST workspaces/:workspaceAllId/lists', errands, { workspaceAllId })
  const page = await app.visit(`/c/${shortId}/errands?openChat=true`, 'phone')
  for (const time of ['first', 'second']) {
    await composer(page).waitFor()
    await expect.poll(() => page.url(), { message: time }).toBe(`${app.url}/c/${shortId}/errands`)
    await page.goBack()
    await composer(page).waitFor({ state: 'detached' })
    if (time === 'second') break
    await page.waitForFunction(() => globalThis.tavrikApi)
    await page.evaluate(params => (globalThis.tavrikApi as Api).router.goToState('list', params), {
      listShortId: shortId,
      openChat: true,
    })
  }
  await page.reload()
  await page.getByRole('tab').first().waitFor()
  expect(await composer(page).count()).toBe(0)
})

test('a photo that is sent without a connection arrives once, also after a reload, and a voice message can be played', async () => {
  const app = await openApp()
  const { jonas, workspaceId, address } = await openPrivateChat(app)
  const page = await app.visit(address, { withServiceWorker: true, permissions: ['microphone'] })
  await composer(page).waitFor()
  await page.evaluate(() => navigator.serviceWorker.ready)
  // What it opens with has to lie on the device.
  await page.evaluate(() => tavrik.syncAllUserResources())

  app.faults.cut(true)
  await page.locator('.tavrik-composer input[type=file]').setInputFiles({
    name: 'label.png',
    mimeType: 'image/png',
    buffer: Buffer.from(
      'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
      'base64',
    ),
  })
  await composer(page).fill('The label')
  // The second press must not start a recording.
  await page.getByRole('button', { name: 'Send' }).dblclick()
  await page.getByRole('img', { name: 'Waits to be sent' }).waitFor()
  expect(await page.getByRole('button', { name: 'Record a voice message' }).isVisible()).toBe(true)
  await page.reload()
  await page.locator('.tavrik-chat__text', { hasText: 'The label' }).waitFor()
  app.faults.cut(false)
  const read = async () =>
    (
      await jonas('GET workspaces/:workspaceAllId/activities', { workspaceAllId: workspaceId, filter: 2 })
    ).activities.map(({ message, enrichments }) => [message, enrichments?.[0]?.file?.mimetype])
  await expect.poll(read).toEqual([['The label', 'image/png']])

  await page.getByRole('button', { name: 'Record a voice message' }).click()
  // A busy device may leave out a second.
  await page.getByText(/^0:(0[2-9]|[1-5]\d)$/).waitFor()
  await page.getByRole('button', { name: 'Send' }).click()
  const other = await app.visitAs('jonas', address)
  await other.getByRole('button', { name: 'Play' }).click()
  await other.getByRole('button', { name: 'Pause' }).waitFor()
  await other.getByRole('button', { name: 'Play' }).waitFor()
  expect(await read()).toHaveLength(2)
})

test('a message that the server refuses stays in its chat, also after a reload, until it is sent again', async () => {
  const app = await openApp()
  const { address } = await openPrivateChat(app)
  const page = await app.visit(address)
  await composer(page).fill('The quote')
  app.faults.refuseNext('POST users/me/workspaces/:workspaceAllId/activities', 'FORBIDDEN')
  await page.keyboard.press('Enter')
  const refused = page.locator('.tavrik-chat-row', { hasText: 'The quote' })
  await refused.getByText('Not sent').waitFor()
  await page.reload()
  await refused.getByRole('button', { name: 'Try again' }).click()
  const jonas = await app.visitAs('jonas', address)
  await expect.poll(() => textsIn(jonas)).toEqual(['The quote'])
  await expect.poll(() => textsIn(page)).toEqual(['The quote'])
  await expect.poll(() => page.getByText('Not sent').count()).toBe(0)
})
