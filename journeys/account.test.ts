/** The ways in and out, what becomes of unsent work on them, and what a person chooses for himself. */
import type { Page } from 'playwright'
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'
import { TavrikError } from '#shared/errors/errors'
import { codeAt, stepAt } from '../server/accounts/one-time-codes'
import { anja } from '../server/accounts/testing'
import { receiveMails } from '../server/mail/testing'
import {
  accountMenu,
  beginEntry,
  choose,
  devices,
  endTour,
  fill,
  follow,
  makeList,
  openWithAnja,
  press,
  reads,
  signIn,
  useMenu,
} from './account-steps'
import { openApp } from './testing'

const themeOf = (page: Page) => page.evaluate(() => /tavrik-([\w-]+)-theme(?!-)/.exec(document.body.className)?.[1])

test.each(devices)(
  'on %s somebody registers, confirms her address, signs out, and chooses a new password',
  async (_name, device) => {
    const mails = await receiveMails()
    const app = await openApp()
    const page = await app.visitAs(undefined, '/register', device)

    await fill(page, { 'Full name': 'www.example.org', 'E-mail': 'anja', Password: 'onlyletters' })
    await expect
      .poll(() => page.getByRole('alert').allTextContents())
      .toEqual([/web address/, /no e-mail address/, /a letter and a digit/].map(words => expect.stringMatching(words)))
    await fill(page, { 'Full name': anja.fullname, 'E-mail': anja.email, Password: anja.password })
    await reads(page, `A link is on its way to ${anja.email}`)
    await page.getByRole('link', { name: 'Back to sign-in' }).click()
    await signIn(page)
    await reads(page, 'Confirm your e-mail address first')

    await mails.next()
    const { link } = await mails.next()
    await follow(page, app, link)
    await page.getByRole('heading', { name: 'Create your first project' }).waitFor()
    await press(page, 'Sign out')
    await page.getByRole('heading', { name: 'Sign in' }).waitFor()
    await follow(page, app, link)
    await reads(page, 'Confirmed already')
    await press(page, 'Continue')

    await page.getByLabel('E-mail or user name').fill(anja.email)
    await page.getByRole('link', { name: 'Forgot password?' }).click()
    await press(page, 'Send link')
    await follow(page, app, (await mails.next()).link)
    await fill(page, { Password: 'blue8teapot', 'Once more': 'blue9teapot' })
    await reads(page, 'The two passwords differ')
    await fill(page, { 'Once more': 'blue8teapot' })
    await page.getByRole('link', { name: 'Sign in' }).click()
    await signIn(page)
    await reads(page, 'Name and password do not match')
    await signIn(page, 'blue8teapot')
    await page.getByRole('heading', { name: 'Create your first project' }).waitFor()
  },
)

test('an invitation opened where somebody else is signed in asks first, and then leads to what was shared', async () => {
  const mails = await receiveMails()
  const app = await openApp()
  const { ask, list } = await makeList(app)
  await ask('POST lists/:listAllId/invites', { name: anja.fullname, email: anja.email }, { listAllId: list.id })
  const page = await app.visit('/')
  const { link } = await mails.next()
  await follow(page, app, link)
  await reads(page, 'Mara Lindqvist is signed in here')
  await press(page, 'Sign out')
  await reads(page, `You were invited as ${anja.email}`)
  await fill(page, { 'Full name': anja.fullname, Password: anja.password })
  // There is something to work in already, so she sets nothing up, and only gets a tour of it.
  await endTour(page)
  await page.getByRole('treeitem', { name: list.name }).waitFor()
  await page
    .getByRole('button', { name: `Account of ${anja.fullname}` })
    .first()
    .waitFor()
  // She has kept the mail, and comes in by it once more.
  await follow(page, app, link)
  await page.getByRole('treeitem', { name: list.name }).waitFor()
  await page.evaluate(() => [localStorage, sessionStorage].map(storage => storage.clear()))
  await page.goto(app.url)
  // On another device she begins where the work is: her own organization is empty.
  await page.getByRole('treeitem', { name: list.name }).waitFor()
})

test.each(devices)(
  'on %s a second factor is asked for, and the way goes on to where it began',
  async (_name, device) => {
    const { app, elsewhere } = await openWithAnja()
    const { secret } = await elsewhere('GET users/me/twofactor/setup')
    const { backupCodes } = await elsewhere('PUT users/me/twofactor/setup', {
      token: codeAt(secret, stepAt(Date.now())),
      password: anja.password,
    })
    const page = await app.visitAs(undefined, '/login?nextState=/profile', device)
    await signIn(page)
    await fill(page, { Code: '000000' })
    await reads(page, 'This code does not hold any more')
    await fill(page, { Code: backupCodes[0] as string })
    expect(await page.getByLabel('Full name').inputValue()).toBe(anja.fullname)
  },
)

test.each(devices)('on %s a change waits through a session that was ended elsewhere', async (_name, device) => {
  const { app, elsewhere, nameOnServer } = await openWithAnja()
  const page = await app.visitAs(undefined, '/login?nextState=/profile', device)
  await signIn(page)
  await page.getByLabel('Full name').waitFor()

  // Who only reads hears of it too.
  await elsewhere('POST auth/logout/others')
  await press(page, 'Sign in again')
  await signIn(page)
  await page.getByLabel('Full name').waitFor()

  app.faults.cut(true)
  await fill(page, { 'Full name': 'Anja Holm' })
  await reads(page, '1 change will be sent')
  app.runtime.database.exec('DELETE FROM sessions WHERE id = (SELECT max(id) FROM sessions)')
  app.faults.cut(false)
  await reads(page, 'One change waits on this device')
  await press(page, 'Sign in again')
  expect(await nameOnServer()).toBe(anja.fullname)
  await signIn(page)
  await expect.poll(nameOnServer).toBe('Anja Holm')
})

test('signing out with unsent changes asks first, and the other windows follow out and in', async () => {
  const { app, nameOnServer } = await openWithAnja()
  const page = await app.visitAs(undefined, '/login', { withServiceWorker: true })
  await signIn(page)
  await accountMenu(page).waitFor()
  const other = await page.context().newPage()
  await other.goto(`${app.url}/profile`)
  await other.getByLabel('Full name').waitFor()
  await page.evaluate(async () => void (await navigator.serviceWorker.ready))
  await page.reload()
  await accountMenu(page).waitFor()

  app.faults.cut(true)
  await fill(other, { 'Full name': 'Anja Holm' })
  await reads(page, '1 change will be sent')
  await useMenu(page, 'Unsent changes')
  await page.getByRole('dialog').getByText('Anja Holm').waitFor()
  await page.keyboard.press('Escape')
  await useMenu(page, 'Sign out')
  await reads(page, 'One change is not sent yet')
  await press(page, 'Stay signed in')
  expect(await page.evaluate(() => tavrik.getQueue().length)).toBe(1)
  await useMenu(page, 'Sign out')
  await press(page, 'Sign out and drop')
  await page.getByRole('heading', { name: 'Sign in' }).waitFor()

  app.faults.cut(false)
  await press(other, 'Sign in again')
  await other.waitForFunction(() => globalThis.tavrik?.isOnline() && document.querySelector('input[type=password]'))
  await signIn(page)
  await press(other, `Continue as ${anja.fullname}`)
  await expect.poll(() => other.getByLabel('Full name').inputValue()).toBe(anja.fullname)
  expect(await nameOnServer()).toBe(anja.fullname)
})

test('a refused change is asked about until one of two buttons decides, and a lost password is asked for again', async () => {
  const { app, elsewhere, nameOnServer } = await openWithAnja()
  const page = await app.visitAs(undefined, '/login?nextState=/profile')
  await signIn(page)
  await page.getByLabel('Full name').waitFor()
  const question = page.getByRole('heading', { name: 'A change was not saved' })
  async function haveRefused(fullname: string) {
    app.faults.refuseNext('PUT users/me', 'API_LIMIT_EXCEEDED')
    await page.evaluate(fullname => tavrik.dispatch(tavrik.currentUser().update({ fullname })), fullname)
    await question.waitFor()
  }

  await haveRefused('Anja Holm')
  await page.keyboard.press('Escape')
  await page.mouse.click(5, 5)
  await press(page, 'Try again')
  await expect.poll(nameOnServer).toBe('Anja Holm')
  await question.waitFor({ state: 'detached' })
  await haveRefused('Anja Lind')
  await press(page, 'Drop change')
  await expect.poll(() => page.getByLabel('Full name').inputValue()).toBe('Anja Holm')

  // The store, which alone knows the password, goes with the last page while the request is under way.
  const hasArrived = vi.spyOn(app.faults, 'meetRequest')
  hasArrived.mockImplementation(async request =>
    request === 'POST users/me/emails' ? new Promise(() => {}) : undefined,
  )
  await page.evaluate(
    password => void tavrik.dispatch(tavrik.currentUser().createEmail({ email: 'berg@example.org', password })),
    anja.password,
  )
  await expect.poll(() => hasArrived.mock.calls.map(([request]) => request)).toContain('POST users/me/emails')
  const next = await page.context().newPage()
  await page.close()
  hasArrived.mockRestore()
  await next.goto(`${app.url}/profile`)
  await reads(next, 'enter it again')
  await fill(next, { Password: anja.password })
  await expect.poll(async () => (await elsewhere('GET auth/currentuser')).emails?.length).toBe(2)
})

test.each(devices)(
  'on %s a word that the server refuses stands in the question, also after a reload, and arrives when tried again',
  async (_name, device) => {
    const app = await openApp()
    const { list } = await makeList(app)
    const page = await app.visit(`/c/${list.shortId}/list`, device)
    await beginEntry(page, device === 'phone')
    await page.waitForFunction(() => !tavrik.getQueue().length)
    const refusing = vi.spyOn(app.faults, 'meetRequest').mockImplementation(async request => {
      if (/^(PUT|POST) lists\/:listAllId\/entries(\/:\w+)?$/.test(request)) throw new TavrikError('API_LIMIT_EXCEEDED')
    })
    const title = page.getByRole('textbox', { name: 'Title' })
    await title.pressSequentially('Order the ropes')
    await title.press('Enter')
    const question = page
      .locator('.tavrik-action-failed', { hasText: 'Order the ropes' })
      .getByText('too many requests')
    await question.waitFor()
    await page.reload()
    await question.waitFor()

    refusing.mockRestore()
    await press(page, 'Try again')
    await page.waitForFunction(() => !tavrik.getQueue().length)
    await reads(await app.visit(`/c/${list.shortId}/list`), 'Order the ropes')
  },
)

test.each(devices)('on %s name, formats, language and theme change at once, and stay', async (_name, device) => {
  const { app, elsewhere, nameOnServer } = await openWithAnja()
  const page = await app.visitAs(undefined, '/login', device)
  const errors: string[] = []
  page.on('console', message => message.type() === 'error' && errors.push(message.text()))
  await signIn(page)
  await useMenu(page, 'Settings')
  const loads = vi.fn()
  page.on('load', loads)

  await press(page, 'Profile')
  await fill(page, { 'Full name': 'Anja Holm' })
  await expect.poll(nameOnServer).toBe('Anja Holm')
  await press(page, /^Numbers/)
  await choose(page, '123.456,789')
  await press(page, /^Week begins on/)
  await choose(page, 'Saturday')
  await press(page, /^Language/)
  await choose(page, 'Deutsch')
  await page.getByRole('button', { name: /^Woche beginnt am.*Samstag/ }).waitFor()
  if (device === 'phone') await press(page, 'Zurück')
  await press(page, 'Darstellung')
  await press(page, /^Farbschema/)
  await choose(page, 'Dunkel')
  await expect.poll(() => themeOf(page)).toBe('dark')
  expect([loads.mock.calls.length, errors]).toEqual([0, []])

  // The language is the person's, the theme that of his kind of device.
  await page.waitForFunction(() => !tavrik.getQueue().length)
  expect((await elsewhere('GET auth/currentuser')).settings).toMatchObject({
    language: 'de',
    decimalFormat: 0,
    startOfTheWeek: 'Sat',
  })
  for (const [, kind] of devices) {
    const again = await app.visitAs(undefined, '/login', kind)
    await signIn(again)
    await again.getByRole('button', { name: 'Konto von Anja Holm' }).first().waitFor()
    expect(await themeOf(again)).toBe(kind === device ? 'dark' : 'light')
  }
})

test('an own picture becomes the background, and deleting it brings the bare desk back', async () => {
  const app = await openApp()
  const page = await app.visit('/')
  await useMenu(page, 'Settings')
  await press(page, 'Appearance')
  await press(page, 'Themes 1')
  await expect.poll(() => themeOf(page)).toBe('tron')
  const accents = page.locator('.tavrik-select-theme__sample, body')
  const readAccents = async () => {
    const [own, ...offered] = await accents.evaluateAll(all =>
      all.map(each => getComputedStyle(each).getPropertyValue('--tav-accent')),
    )
    return [new Set(offered).size, own === offered[0]]
  }
  await expect.poll(readAccents).toEqual([3, true])

  const buffer = await sharp({ create: { width: 60, height: 40, channels: 3, background: 'teal' } })
    .png()
    .toBuffer()
  await page.getByLabel('Add a picture').setInputFiles({ name: 'sea.png', mimeType: 'image/png', buffer })
  await page.getByRole('button', { name: 'Own picture 1', pressed: true }).waitFor()
  const background = page.locator('.tavrik-background')
  await expect.poll(() => background.getAttribute('style')).toMatch(/cover.*\/api\/v1\/files\//)
  await press(page, 'More for Own picture 1')
  await choose(page, 'Repeat as tiles')
  await expect.poll(() => background.getAttribute('style')).toContain('repeat')

  await press(page, 'More for Own picture 1')
  await choose(page, 'Delete')
  await press(page, 'Delete')
  await background.waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Default 1', pressed: true }).waitFor()
})

test('a link chooses the language of a guest, and a password opens what was shared with it', async () => {
  const app = await openApp()
  const { ask, list } = await makeList(app)
  const providerData = { name: 'Board', password: anja.password }
  const uuid = crypto.randomUUID()
  await ask(
    'POST lists/:listAllId/accesses',
    { uuid, provider: 'password', providerData, roleId: 'readOnlyListUser' },
    { listAllId: list.id },
  )
  const link = `/unlock/${uuid}?redirect=/c/${list.shortId}/list`
  const page = await app.visitAs(undefined, `${link}&lang=de`)
  await fill(page, { Passwort: 'guessed' })
  expect(page.url()).not.toContain('lang=')
  await page.getByRole('alert').waitFor()
  await fill(page, { Passwort: anja.password })
  await page.getByRole('heading', { name: list.name }).waitFor()

  // It is asked for once.
  await page.goto(app.url + link)
  await page.getByRole('heading', { name: list.name }).waitFor()
})

test('a new version waits for a step at which nothing typed is lost, and then says that it is there', async () => {
  const app = await openApp()
  const { list } = await makeList(app)
  const page = await app.visit('/')
  const openList = () => page.getByRole('link', { name: list.name }).first().click()
  await openList()
  await beginEntry(page)
  await page.keyboard.type('Order the ropes')
  const loads = vi.fn()
  page.on('load', loads)
  await page.evaluate(() =>
    navigator.serviceWorker.dispatchEvent(new MessageEvent('message', { data: 'there is a newer build' })),
  )

  await page.goBack()
  await page.getByRole('grid').waitFor({ state: 'detached' })
  expect(loads).not.toHaveBeenCalled()
  await openList()
  await reads(page, 'Update complete')
  await reads(page, 'Order the ropes')
  expect(loads).toHaveBeenCalledOnce()
})

test('what can’t be loaded says so over a screen that stays, and comes with the next press in the same page', async () => {
  const app = await openApp()
  const blocked = /user\.settings\.lazy/
  const page = await app.visit('/home', {}, page => page.route(blocked, route => route.abort()))
  const error = page.getByRole('heading', { name: 'Not available offline' })
  await useMenu(page, 'Settings')
  await error.waitFor()
  const loads = vi.fn()
  page.on('load', loads)
  await page.keyboard.press('Escape')
  await error.waitFor({ state: 'detached' })
  await page.unroute(blocked)
  await useMenu(page, 'Settings')
  await page.getByLabel('Full name').waitFor()
  expect(loads).not.toHaveBeenCalled()
})
