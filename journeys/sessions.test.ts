/**
 * Who the page takes somebody for: while the store is slow or the server fails, with a new token, by a cookie, through
 * a provider.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page, Route } from 'playwright'
import { expect, onTestFinished, test, vi } from 'vitest'
import { TavrikError } from '#shared/errors/errors'
import { createUUID } from '#shared/utils/random'
import { issueKey } from '../server/accounts/keys'
import { makeResetPath } from '../server/accounts/new-password'
import { anja } from '../server/accounts/testing'
import {
  accountMenu,
  beginEntry,
  fill,
  makeList,
  openWithAnja,
  press,
  reads,
  signIn,
  useMenu,
  withGlobals,
} from './account-steps'
import { openApp, tokenCookieFor } from './testing'

/** What a page's own thread asks can be held back, that of a shared one can't. */
const inOwnThread = (page: Page) => page.addInitScript(() => localStorage.setItem('tavrik-sdk-thread', 'dedicated'))
const readCookie = async (page: Page) => (await page.context().cookies()).find(({ name }) => name === 'access_token')
const tokenOf = (page: Page) => page.evaluate(() => tavrik.accessToken().get())
/** A test has all of its pages in front. To a window behind another one browsers don't say that its field was left. */
const putBehind = (page: Page) =>
  page.evaluate(() => {
    document.hasFocus = () => false
    for (const type of ['blur', 'focusout'])
      addEventListener(type, event => event.isTrusted && event.stopImmediatePropagation(), { capture: true })
  })
const comeBack = (page: Page) => page.evaluate(() => ['blur', 'focus'].map(type => dispatchEvent(new Event(type))))

test('a store that is slow to start makes nobody a stranger', async () => {
  const app = await openApp()
  const held: Route[] = []
  const visited: string[] = []
  const page = await app.visit('/', {}, async page => {
    await inOwnThread(page)
    await page.route(/dedicated-worker|\/serve-/, route => void held.push(route))
    await page.clock.install()
    page.on('framenavigated', frame => visited.push(new URL(frame.url()).pathname))
  })
  await expect.poll(() => held.length).toBeGreaterThan(0)
  await page.clock.fastForward(60_000)
  await page.getByRole('link', { name: 'Try again' }).waitFor()

  for (const route of held) await route.continue()
  await page.unrouteAll()
  await accountMenu(page).waitFor()
  expect(new Set(visited)).toEqual(new Set(['/', '/home']))
})

test('a server that fails to say who somebody is shows an error, and trying again lets her in', async () => {
  const app = await openApp()
  const failing = vi.spyOn(app.faults, 'meetRequest').mockImplementation(async request => {
    if (request === 'GET auth/currentuser') throw new TavrikError('NOT_AVAILABLE_OFFLINE')
  })
  const page = await app.visit('/profile')
  await page.getByRole('button', { name: 'Try again' }).waitFor()
  failing.mockRestore()
  await press(page, 'Try again')
  await fill(page, { 'Full name': 'Mara Holm' })
  await expect.poll(async () => (await app.signIn()('GET auth/currentuser')).fullname).toBe('Mara Holm')
})

test('a new password signs the other devices out, and no window here, also with a change that meets the old token', async () => {
  const { app, elsewhere } = await openWithAnja()
  const page = await app.visitAs(undefined, '/login', {}, inOwnThread)
  await signIn(page)
  await accountMenu(page).waitFor()
  const other = await page.context().newPage()
  await other.goto(`${app.url}/profile`)
  await other.getByLabel('Full name').waitFor()
  const oldToken = await tokenOf(page)
  const change = (oldPassword: string) =>
    page.evaluate(
      oldPassword =>
        tavrik
          .changePassword({ oldPassword, newPassword: 'blue8teapot', newPasswordConfirmation: 'blue8teapot' })
          .catch(error => error.key),
      oldPassword,
    )
  expect(await change('not hers')).toBe('PASSWORD_MISMATCH')

  await page.route(/users\/me\/password$/, async route => {
    const response = await route.fetch()
    const refusal = page.waitForResponse(answer => answer.url().endsWith('users/me') && answer.status() === 401)
    await fill(other, { 'Full name': 'Anja Holm' })
    await refusal
    await route.fulfill({ response })
  })
  expect(await change(anja.password)).toMatchObject({ username: expect.any(String) })

  const token = await tokenOf(other)
  await expect.poll(async () => (await app.signIn(token as string)('GET auth/currentuser')).fullname).toBe('Anja Holm')
  expect([token === oldToken, (await readCookie(page))?.value]).toEqual([false, token])
  expect(await elsewhere('GET auth/currentuser')).toHaveProperty('error')
  expect([
    await page.getByText('You are signed out').count(),
    await other.getByText('You are signed out').count(),
  ]).toEqual([0, 0])
})

test('a new password by a link, chosen where its user is signed in, is said to be saved, and no session to have ended', async () => {
  const { app } = await openWithAnja()
  const page = await app.visitAs(undefined, '/login')
  await signIn(page)
  await accountMenu(page).waitFor()
  await page.goto(app.url + makeResetPath(app.runtime.database, anja.email))
  await fill(page, { Password: 'blue8teapot', 'Once more': 'blue8teapot' })
  await reads(page, 'Your password is saved')
  await page.waitForFunction(() => !tavrik.accessToken().get())
  await Promise.all([page.waitForEvent('load'), page.getByRole('link', { name: 'Sign in' }).click()])
  await signIn(page, 'blue8teapot')
  await accountMenu(page).waitFor()
})

test('what is being typed when the session ends is sent after the next sign-in', async () => {
  const app = await openApp()
  const { list } = await makeList(app)
  const page = await app.visit(`/c/${list.shortId}/list`)
  await beginEntry(page)
  await page.keyboard.type('Order the ropes')
  const elsewhere = app.signIn()
  await elsewhere('POST auth/logout/others')
  await reads(page, /changes? waits? on this device/)
  await press(page, 'Sign in again')
  await page.getByRole('heading', { name: 'Sign in' }).waitFor()
  // That is for strangers who follow a link.
  expect(await page.getByText('isn’t public').count()).toBe(0)

  const { id } = await elsewhere('GET auth/currentuser')
  await page.goto(`${page.url()}&code=${issueKey(app.runtime.database, 'session', id)}`)
  await reads(page, 'Order the ropes')
  await page.waitForFunction(() => !tavrik.getQueue().length)
  await reads(await app.visit(`/c/${list.shortId}/list`), 'Order the ropes')
})

test.each(['list', 'notes'])(
  'what is being typed in another window, in its %s, is saved before its user signs out',
  async place => {
    const app = await openApp()
    const { ask, list } = await makeList(app)
    const uuid = createUUID()
    const address = `/c/${list.shortId}/${place === 'notes' ? `i/${uuid}` : place}`
    if (place === 'notes') await ask('POST lists/:listAllId/entries', { uuid }, { listAllId: list.id })
    const page = await app.visit('/home')
    await accountMenu(page).waitFor()
    const other = await page.context().newPage()
    await other.goto(app.url + address)
    if (place === 'notes') {
      await other.getByText('Write something', { exact: true }).click()
      await other.getByRole('textbox', { name: 'Notes' }).waitFor()
    } else await beginEntry(other)
    await other.keyboard.type('Order the ropes')
    await putBehind(other)
    await useMenu(page, 'Sign out')
    await page.getByRole('heading', { name: 'Sign in' }).waitFor()
    await reads(await app.visit(address), 'Order the ropes')
  },
)

test('a window that comes to the front follows the cookie: to somebody else, and out', async () => {
  const app = await openApp()
  // On a local address nobody looks: several servers share one cookie there.
  const url = app.url.replace(/\/\/[^:]+/, '//team.localhost')
  const page = await app.visitAs(undefined, '/favicon.svg')
  await page.context().addCookies([tokenCookieFor(url, app.signInSample('mara'))])
  await page.goto(`${url}/profile`)
  await page.getByLabel('Full name').waitFor()
  const setCookie = async (value: string) => {
    await page.context().addCookies([{ name: 'access_token', value, url }])
    await comeBack(page)
  }

  const hers = await tokenOf(page)
  await setCookie('made-up')
  await expect.poll(async () => (await readCookie(page))?.value).toBe(hers)
  await setCookie(app.signInSample('jonas'))
  await reads(page, 'Mara Lindqvist is no longer signed in')
  await press(page, /^Continue as Jonas/)
  await expect.poll(() => page.getByLabel('Full name').inputValue()).toMatch(/^Jonas/)

  await page.getByLabel('Full name').fill('Jonas Krüger')
  await page.context().clearCookies()
  await comeBack(page)
  await reads(page, /change waits on this device/)
  await press(page, 'Sign in again')
  await page.getByRole('heading', { name: 'Sign in' }).waitFor()
})

test('the desktop app keeps the cookie itself, and says when there is a newer one of its kind', async () => {
  const { app } = await openWithAnja()
  const page = await app.visitAs(undefined, '/login', {}, async page => {
    await page.route(/\/login$/, route => withGlobals(route, { marketingUrl: 'https://site.example' }))
    await page.addInitScript(() =>
      Object.assign(window, {
        // Not the title of the page: that may still be on its way.
        tavrikDesktopShell: { version: '2.10.0', openUrl: (url: string) => (document.documentElement.title = url) },
      }),
    )
  })
  await press(page, 'Download')
  await page.locator('html[title^="https://site.example/"][title*="page_id=12"]').waitFor()

  await signIn(page)
  await accountMenu(page).waitFor()
  const own = { value: await tokenOf(page), sameSite: 'Strict', secure: true }
  await page.context().clearCookies()
  await comeBack(page)
  await expect.poll(() => readCookie(page)).toMatchObject(own)
  await useMenu(page, 'Sign out')
  await expect.poll(() => page.getByLabel('E-mail or user name').inputValue()).toBe(anja.email)
  await expect.poll(() => readCookie(page)).toBeUndefined()
})

test('a provider refuses somebody once and then lets her in, to where she was going', async () => {
  const { app, elsewhere } = await openWithAnja()
  const { id } = await elsewhere('GET auth/currentuser')
  const provider = await startProvider({
    Refuse: () => 'errorCode=A6',
    Allow: () => `code=${issueKey(app.runtime.database, 'session', id)}`,
  })
  const page = await app.visitAs(undefined, '/profile', {}, async page => {
    await page.route(/\/(profile|login)(\?|$)/, route => withGlobals(route, { signInProviders: ['trello', 'google'] }))
    await page.route(/api\/v1\/auth\/google\?/, route =>
      route.fulfill({ status: 302, headers: { location: provider + new URL(route.request().url()).search } }),
    )
  })
  const buttons = page.getByRole('button', { name: /^Continue with/ })
  await buttons.first().click()
  expect(await page.getByText('Allow').getAttribute('lang')).toBe('en')
  await page.getByText('Refuse').click()
  await page.getByRole('alert').waitFor()

  await press(page, 'Continue with Google')
  await page.getByText('Allow').click()
  expect(await page.getByLabel('Full name').inputValue()).toBe(anja.fullname)
  await expect.poll(() => page.url()).toBe(`${app.url}/profile`)
})

/** A site with a link for each answer, which leads back to where the app asked to be answered. */
async function startProvider(answers: Record<string, () => string>): Promise<string> {
  const site = createServer((request, response) => {
    const asked = new URL(request.url ?? '', 'http://provider').searchParams
    const links = Object.entries(answers).map(
      ([name, query]) => `<a lang="${asked.get('language')}" href="${asked.get('redirectUrl')}&${query()}">${name}</a>`,
    )
    response.setHeader('content-type', 'text/html').end(links.join(' '))
  })
  await once(site.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void site.close())
  return `http://127.0.0.1:${(site.address() as AddressInfo).port}/`
}
