/** The phone app, on a phone that exists in memory: what the server sends to it, and what somebody taps there. */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { createUUID } from '#shared/utils/random'
import { startPushService } from '../server/pushes/testing'
import { accountMenu, choose, makeList, openWithAnja, signIn, withGlobals } from './account-steps'

/** The start page as it lies in the app. */
const asPhoneApp = (page: Page) =>
  page.route(
    url => url.pathname === '/',
    route => withGlobals(route, { isMobileApp: true }),
  )

/** The system starts the app because of the tap, so the page hears of it before it can show anything. */
const tapWhileStarting = (page: Page, data: Record<string, string>) =>
  page.addInitScript(data => {
    let device: typeof tavrikVirtualDevice
    Object.defineProperty(globalThis, 'tavrikVirtualDevice', {
      get: () => device,
      set(made: typeof tavrikVirtualDevice) {
        device = made
        device?.tapPush({ isForeground: false, data })
      },
    })
  }, data)

test('a comment reaches the phone of a colleague, who opens its entry from it, and after the sign-out none does', async () => {
  const service = await startPushService()
  const { app, elsewhere } = await openWithAnja()
  const { ask, list } = await makeList(app)
  const { uuid: userUUID, username } = await elsewhere('GET auth/currentuser')
  const listAllId = list.id
  await ask('POST lists/:listAllId/accesses', { uuid: createUUID(), userUUID, roleId: 'listUser' }, { listAllId })
  const fields = await ask('GET lists/:listAllId/elements', { listAllId })
  const title = fields.find(({ resourceRole }) => resourceRole === 'title')?.uuid
  const act = app.runtime.actAs(app.people.findCaller(app.signInSample()) ?? {})
  const say = async (name: string, message: string) => {
    const entry = { listId: listAllId, uuid: createUUID() }
    await act('CREATE_LIST_ENTRY', entry, toValue(`${title}_text`, name))
    const comment = { listId: listAllId, listEntryUuid: entry.uuid, uuid: createUUID() }
    await act('CREATE_LIST_ENTRY_COMMENT', comment, { message: `@${username} ${message}` })
  }
  const phones = () => app.runtime.database.prepare('SELECT deviceToken FROM phones').all().length

  const page = await app.visitAs(undefined, '/#/login', 'phone', asPhoneApp)
  await signIn(page)
  await expect.poll(phones).toBe(1)
  const shows = (name: string) =>
    page.getByRole('textbox').filter({ hasText: name }).or(page.getByRole('heading', { name })).first().waitFor()

  await say('Roof', 'is it dry?')
  const { data, notification } = await service.next()
  expect(notification.body).toBe(`@${username} is it dry?`)
  await page.evaluate(data => {
    const device = tavrikVirtualDevice
    device?.pause()
    device?.receivePush(data)
    const [push] = device?.seen.tray ?? []
    if (push) device?.tapPush(push)
    device?.resume()
  }, data)
  await page.waitForURL(/#\/.*roof/)
  await shows('Roof')
  await expect.poll(() => page.evaluate(() => tavrikVirtualDevice?.seen.badge)).toBeLessThan(2)

  await say('Cellar', 'and this?')
  await tapWhileStarting(page, (await service.next()).data)
  await page.reload()
  await page.waitForURL(/#\/.*cellar/)
  await shows('Cellar')

  await page.goto(`${app.url}/#/home`)
  // Over the keyboard there is a bar in place of the footer.
  const footer = page.getByRole('navigation')
  await page.getByRole('searchbox').tap()
  await footer.waitFor({ state: 'hidden' })
  await page.getByRole('button', { name: 'Done' }).tap()
  await page.getByRole('button', { name: 'Activity' }).tap()
  await page.getByText('is it dry?').waitFor()

  await accountMenu(page).click()
  await choose(page, 'Sign out')
  await page.getByLabel('Password', { exact: true }).waitFor()
  await expect.poll(phones).toBe(0)
  await say('Garden', 'gone?')
  expect(service.pushes).toEqual([])
})
