/**
 * Page and store come in two steps: what the first one weighs and can do alone, and what happens when the second does
 * not come.
 */
import { cp, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { watchWire } from '../bench/start/wire'
import { codeAt, stepAt } from '../server/accounts/one-time-codes'
import { anja, registerAnja } from '../server/accounts/testing'
import { client, openApp } from './testing'

// The app is served from a copy of the client without the files of the areas. They are put into
// the folder halfway, after a sign-in without them has failed.
test('signing in weighs at most 205 kB and needs nothing of the areas, which may come late', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tavrik-client-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  // The dot stands for the separator of folders, so this finds both assets/areas-… and
  // assets/store-areas-….
  const isOfAreas = (path: string) => /assets.(store-)?areas-/.test(path)
  await cp(client, folder, { recursive: true, filter: path => !isOfAreas(path) && !/icons-\d/.test(path) })
  const app = await openApp({ client: folder })
  const { ask: elsewhere } = await registerAnja(app)
  const { secret } = await elsewhere('GET users/me/twofactor/setup')
  const { backupCodes } = await elsewhere('PUT users/me/twofactor/setup', {
    token: codeAt(secret, stepAt(Date.now())),
    password: anja.password,
  })

  // Begins before the visit, so that the first requests of the page are counted too.
  const wire = watchWire(Number(new URL(app.url).port))
  onTestFinished(wire.stop)
  const page = await app.visitAs(undefined, '/login?nextState=/profile')
  const send = async (label: string, value: string) => {
    await page.getByLabel(label, { exact: true }).fill(value)
    await page.keyboard.press('Enter')
  }
  await page.getByLabel('Password', { exact: true }).click()
  const largest = wire.answers.filter(({ bytes }) => bytes > 5000).map(({ path, bytes }) => `${path} ${bytes}`)
  // If the limit is passed, the message names each answer above 5000 bytes with its size.
  expect(wire.getKilobytes(), largest.join(', ')).toBeLessThanOrEqual(205)
  // A lower bound, because a watch that heard nothing would also stay below 205.
  expect(wire.getKilobytes()).toBeGreaterThan(50)
  expect(wire.answers.filter(({ path }) => isOfAreas(path))).toEqual([])

  await page.getByLabel('E-mail or user name').fill(anja.email)
  await send('Password', 'not hers')
  await page.getByRole('alert').waitFor()
  await send('Password', anja.password)
  await send('Code', '000000')
  await page.getByText('This code does not hold any more').waitFor()
  // A text that only the areas have would stand there as its key.
  expect(await page.locator('body').innerText()).not.toMatch(/[A-Z_]{2,}\.[A-Z_]{2,}/)

  // It comes three seconds after the failure, whether anybody waits for it or not.
  const renewed = page.waitForEvent('worker')
  // The attempt after the files have come takes the other backup code, so it does not matter
  // whether this one is used up.
  await send('Code', backupCodes[0] as string)
  await page.getByText(/connection|offline/i).waitFor()
  expect(await page.evaluate(() => tavrik.accessToken().get())).toBeFalsy()
  // Folders have to pass the filter or their contents are not visited. A path without a dot behind
  // the client's own path counts as a folder: "/assets" passes, while an ordinary script in it
  // does not.
  await cp(client, folder, { recursive: true, filter: path => isOfAreas(path) || !path.includes('.', client.length) })
  await renewed
  await send('Code', backupCodes[1] as string)
  expect(await page.getByLabel('Full name').inputValue()).toBe(anja.fullname)
})

test('an unsent change outlasts a start at which the areas of the store do not come', async () => {
  const app = await openApp()
  const nameOnServer = async () => (await app.signIn()('GET auth/currentuser')).fullname
  // What a page's own thread asks can be held back.
  const page = await app.visit('/profile', {}, page =>
    page.addInitScript(() => localStorage.setItem('tavrik-sdk-thread', 'dedicated')),
  )
  await page.getByLabel('Full name').waitFor()
  const save = /users\/me$/
  const areas = /store-areas-/
  // A handler that does nothing leaves the request without an answer, so the change stays unsent
  // without having failed.
  await page.route(save, () => {})
  await page.evaluate(() => tavrik.dispatch(tavrik.currentUser().update({ fullname: 'Mara Holm' })))

  await page.route(areas, route => route.abort())
  await page.reload()
  await page.waitForFunction(() => 'tavrik' in window)
  // The rejection is turned into its key inside the page, so the test can compare a plain value.
  expect(await page.evaluate(() => tavrik.getWorkspacesWithListsForMe().catch(error => error.key))).toBe(
    'NOT_AVAILABLE_OFFLINE',
  )
  expect(await nameOnServer()).toBe('Mara Lindqvist')

  // Takes away both the held saving and the aborted areas. The change has to go out now without
  // another reload.
  await page.unrouteAll()
  await expect.poll(nameOnServer).toBe('Mara Holm')
})

test('a reload finds the store running where the browser lets it outlive its page', async () => {
  const app = await openApp()
  const page = await app.visit('/profile', {}, page =>
    page.addInitScript(() => Object.assign(window, { storeMayOutlivePages: true })),
  )
  // The id tells which page or worker holds the lock named tavrik-store. If it is the same after a
  // reload, the holder has outlived the page; a store started anew would have another.
  async function findKeeper() {
    await page.getByLabel('Full name').waitFor()
    return page.evaluate(
      async () => (await navigator.locks.query()).held?.find(({ name }) => name === 'tavrik-store')?.clientId,
    )
  }
  const before = await findKeeper()
  // Without this, two missing holders would count as the same one.
  expect(before).toBeDefined()
  await page.reload()
  expect(await findKeeper()).toBe(before)
  await page.evaluate(() =>
    tavrik.dispatch(tavrik.currentUser().update({ fullname: 'Mara Holm' }), { waitForServerResponse: true }),
  )
  await expect.poll(() => page.getByLabel('Full name').inputValue()).toBe('Mara Holm')
})
