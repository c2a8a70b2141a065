/** Addresses as people use them: typed, shared, gone back to, opened in a new tab, and followed without an account. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, onTestFinished, test, vi } from 'vitest'
import { isWorkspaceFolder } from '#shared/lists/resource-types'
import { viewTypes } from '#shared/views/view-types'
import { browser, maxTestWaitMs, openApp } from './testing'

async function openSample() {
  const data = await mkdtemp(join(tmpdir(), 'tavrik-addresses-'))
  onTestFinished(() => rm(data, { recursive: true }))
  const app = await openApp({ data })
  const ask = app.signIn()
  const workspaces = await ask('GET users/me/workspacesWithLists')
  const folder = workspaces.find(({ lists }) => lists?.some(({ name }) => name === 'Rebrand'))
  const rebrand = folder?.lists?.find(({ name }) => name === 'Rebrand')
  if (!folder || !rebrand) throw new Error('The sample has changed')
  async function visitAsGuest(path: string): Promise<Page> {
    const context = await browser.newContext({ locale: 'en' })
    context.setDefaultTimeout(maxTestWaitMs)
    onTestFinished(() => context.close())
    const page = await context.newPage()
    await page.goto(`${app.url}${path}`)
    return page
  }
  return { app, ask, folder, rebrand, path: `/c/${rebrand.shortId}`, list: { listAllId: rebrand.uuid }, visitAsGuest }
}

const arrivesAt = (page: Page, address: string) =>
  expect.poll(() => page.url().replace(/^\w+:\/\/[^/]+/, '')).toBe(address)
const showsEntries = (page: Page) => page.getByRole('row').filter({ hasText: 'Shelf audit' }).waitFor()
const listLink = (page: Page) => page.getByRole('main').getByRole('link', { name: 'Rebrand' }).last()

test('people go from home to a list and its folder, back and forward, and into a new tab', async () => {
  const { app, ask, folder, path, list } = await openSample()
  const page = await app.visit('/')
  await arrivesAt(page, '/home')
  await expect.poll(() => page.title()).toBe('Home')

  const opened = page.context().waitForEvent('page')
  await listLink(page).click({ modifiers: ['Control'] })
  const tab = await opened
  await showsEntries(tab)
  await arrivesAt(page, '/home')
  await tab.close()

  await listLink(page).click()
  await showsEntries(page)
  const showsView = (view: string) => page.getByRole('tab', { name: view, selected: true }).waitFor()
  await page.getByRole('tab', { name: 'List' }).click()
  await showsView('List')
  await page.goBack()
  await showsView('Table')
  await page.getByRole('link', { name: folder.name }).first().click()
  await arrivesAt(page, `/w/${folder.shortId}`)
  await expect.poll(() => page.title()).toBe(folder.name)
  await page.goBack()
  await showsEntries(page)

  // Renamed elsewhere: address and title follow, and the way back stays one step.
  await ask('PUT lists/:listAllId', { name: 'New Brand' }, list)
  await arrivesAt(page, `${path}/new-brand`)
  await expect.poll(() => page.title()).toBe('New Brand')
  await page.goBack()
  await arrivesAt(page, '/home')
  await page.goForward()
  await showsEntries(page)

  await ask('DELETE lists/:listAllId', list)
  await page.getByText('“New Brand” was archived').waitFor()
  await arrivesAt(page, '/home')
})

test('a link opens at its place whatever name it bears, and one that leads nowhere says so', async () => {
  const { app, ask, rebrand, path, list } = await openSample()
  const page = await app.visit(`${path}/its-old-name`)
  await arrivesAt(page, `${path}/rebrand`)
  await ask('PUT users/me/settings', { startScreen: { type: 'list', listShortId: rebrand.shortId } })
  for (const [given, shown] of [
    [`${path}?a=1`, `${path}/rebrand?a=1`],
    [`/c/${rebrand.uuid}/`, `${path}/rebrand`],
    [`/e/${rebrand.shortId}/7`, `${path}/rebrand/i/7/shelf-audit-in-six-shops`],
    ['/', `${path}/rebrand`],
  ] as const) {
    await page.goto(`${app.url}${given}`)
    await arrivesAt(page, shown)
    await showsEntries(page)
  }
  // Beside home, where there is room.
  await page.goto(`${app.url}/home/i/${rebrand.shortId}/7`)
  await page.getByText('Shelf audit in six shops').waitFor()
  await listLink(page).waitFor()

  await page.goto(`${app.url}/c/missing`)
  await page.getByRole('heading', { name: 'Not found' }).waitFor()
  await arrivesAt(page, '/c/missing')
  await page.getByRole('button', { name: 'Go home' }).click()
  await listLink(page).waitFor()

  // Somebody archived the list with which this person begins.
  await ask('DELETE lists/:listAllId', list)
  await page.goto(app.url)
  await arrivesAt(page, '/home')
})

test.each(['computer', 'phone'] as const)(
  'on a %s every folder and list of the sample opens without an error in the console',
  async device => {
    const { app, ask } = await openSample()
    const errors: string[] = []
    const page = await app.visit('/', device === 'phone' ? device : {}, async page => {
      page.on('pageerror', ({ message }) => errors.push(message))
      page.on('console', message => ['error', 'warning'].includes(message.type()) && errors.push(message.text()))
    })
    const main = page.getByRole('main')
    const folders = (await ask('GET users/me/workspacesWithLists')).filter(isWorkspaceFolder)
    for (const { name, lists = [] } of folders) {
      await main.getByRole('link', { name, exact: true }).click()
      // Home links to the lists too.
      await page.getByRole('heading', { level: 1, name }).waitFor()
      for (const list of lists) {
        await main.getByRole('link', { name: new RegExp(`^${list.name} \\d+ `) }).click()
        const views = page.locator('.tavrik-calendar, [class^=tavrik-wiki], .tavrik-form-card')
        await page
          .getByRole('row')
          .nth(2)
          .or(views)
          .or(page.getByRole('region', { name: /map/i }))
          .first()
          .waitFor()
        await page.goBack()
      }
      await page.getByRole('heading', { level: 1, name }).waitFor()
      await page.goBack()
    }
    await listLink(page).waitFor()
    expect([folders.length > 1, errors]).toEqual([true, []])
  },
)

test('an address that is handed on opens the same view on the phone of a colleague, and for others nothing', async () => {
  const { app, ask, path, list } = await openSample()
  const settings = { orderBy: [{ column: 'created_at', direction: 'desc' }] }
  const view = await ask(
    'POST lists/:listAllId/views',
    { uuid: crypto.randomUUID(), name: 'Newest', type: viewTypes.TABLE, isPublic: true, settings },
    list,
  )
  const firstRow = (page: Page) =>
    page.getByRole('row').nth(2).getByRole('gridcell').filter({ hasText: /\w/ }).first().innerText()

  const page = await app.visit(path)
  await showsEntries(page)
  const usual = await firstRow(page)
  await page.goto(`${app.url}${path}?v=${view.shortId}`)
  await arrivesAt(page, `${path}/rebrand?v=${view.shortId}`)
  await expect.poll(() => firstRow(page)).not.toBe(usual)
  const newest = await firstRow(page)

  const handedOn = page.url().replace(app.url, '')
  const colleague = await app.visitAs('amira', handedOn, 'phone')
  await expect.poll(() => firstRow(colleague)).toBe(newest)
  await arrivesAt(colleague, handedOn)
  const other = await app.visitAs('chiara', handedOn)
  await other.getByRole('alert').getByRole('button', { name: 'Go home' }).waitFor()
  expect(await other.content()).not.toContain(newest)
})

test('a list that moves into a new folder stays open, however long that folder is in coming', async () => {
  const { app, ask, path, list } = await openSample()
  const page = await app.visit(path)
  await showsEntries(page)
  await page.waitForFunction(async () => (await tavrik.getSyncStatus()).todo.length === 0)
  vi.spyOn(app.faults, 'meetRequest').mockImplementation(async request => {
    if (request === 'GET users/me/workspacesWithLists') await new Promise(resolve => setTimeout(resolve, 2000))
  })
  const { uuid: workspaceAllId } = await ask('POST workspaces', { name: 'Later' })
  await ask('PUT lists/:listAllId/move/:workspaceAllId', {}, { ...list, workspaceAllId })
  await page.getByRole('link', { name: 'Later' }).first().waitFor()
  await arrivesAt(page, `${path}/rebrand`)
  await showsEntries(page)
})

test('a list that is still being imported opens by no way, and can be given up', async () => {
  const { app, ask, path, rebrand } = await openSample()
  const page = await app.visit(path, {}, async page => {
    // Only the page's own requests can be answered otherwise.
    await page.addInitScript(() => localStorage.setItem('tavrik-sdk-thread', 'page'))
    await page.context().route('**/users/me/workspacesWithLists', async route => {
      const response = await route.fetch()
      const body = JSON.stringify(await response.json(), (_, value) =>
        value?.uuid === rebrand.uuid ? { ...value, isBuilding: true } : value,
      )
      await route.fulfill({ response, body })
    })
  })
  const dialog = page.getByRole('dialog', { name: 'Import' })
  for (const open of [
    () => listLink(page).click(),
    () => page.getByRole('treeitem', { name: 'Rebrand' }).click(),
    () => page.goto(`${app.url}${path}/x/i/7`),
  ]) {
    await dialog.getByRole('button', { name: 'Close' }).click()
    await dialog.waitFor({ state: 'detached' })
    await arrivesAt(page, '/home')
    await open()
  }
  await dialog.getByRole('button', { name: 'Delete list' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await dialog.waitFor({ state: 'detached' })
  expect(JSON.stringify(await ask('GET users/me/workspacesWithLists'))).not.toContain(rebrand.uuid)
  // An answer that is still on its way ends with the page.
  await page.context().unrouteAll({ behavior: 'ignoreErrors' })
})

test('the address of a personal view or a dashboard opens it, and a wrong one says so', async () => {
  const { app, ask } = await openSample()
  const view = { name: 'Week', type: viewTypes.USER_CALENDAR }
  const personal = await ask('POST users/me/views', { uuid: crypto.randomUUID(), ...view })
  const dashboard = await ask('POST workspaces', { name: 'Overview', resourceType: 'viewContainer' })
  const shared = await ask(
    'POST workspaces/:workspaceAllId/views',
    { uuid: crypto.randomUUID(), ...view },
    { workspaceAllId: dashboard.uuid },
  )
  // Each on a device that has kept nothing yet.
  for (const address of [`/u/${personal.shortId}`, `/w/${dashboard.shortId}?v=${shared.shortId}`])
    await (await app.visit(address)).getByRole('main').getByRole('button', { name: 'Today' }).waitFor()
  await (await app.visit('/u/missing')).getByRole('alert').getByRole('heading', { name: 'Not found' }).waitFor()
})

test('addresses of earlier releases lead to what they named', async () => {
  const { app, ask, path, list, rebrand } = await openSample()
  const [entry] = await ask('POST lists/:listAllId/entries/filter', { limit: 1 }, list)
  const page = await app.visit(`/collections-redirect/${rebrand.shortId}`)
  await showsEntries(page)
  await arrivesAt(page, `${path}/rebrand`)
  for (const before of [`/collections/${rebrand.shortId}/entries/`, `/my-team/entries/${rebrand.shortId}/`]) {
    await page.goto(`${app.url}${before}${entry?.shortId}`)
    await page.waitForURL(url => url.pathname.includes(`/i/`) && url.pathname.includes(String(entry?.shortId)))
    await page.getByText(String(entry?.displayString)).first().waitFor()
  }
})

test('a stranger is asked in, and goes on to what he came for', async () => {
  const { app, path, visitAsGuest } = await openSample()
  const page = await visitAsGuest('/')
  await arrivesAt(page, '/register')
  await page.goto(`${app.url}${path}/rebrand?a=1`)
  await page.waitForURL(url => url.pathname === '/login')
  await page.getByText('isn’t public, or no longer').waitFor()
  // As if he had come back from a mail or another site, signed in.
  await page.goto(`${app.url}/robots.txt`)
  await page.context().addCookies([{ name: 'access_token', value: app.signInSample('mara'), url: app.url }])
  await page.goBack()
  await showsEntries(page)
  await arrivesAt(page, `${path}/rebrand?a=1`)
})

test('guests open what is published, as the link shows it, and what they know the password of', async () => {
  const { app, ask, path, list, visitAsGuest } = await openSample()
  await ask('PUT lists/:listAllId/publish', {}, list)
  const page = await visitAsGuest(`${path}?hide=listName,nonsense`)
  await showsEntries(page)
  await arrivesAt(page, `${path}/rebrand?hide=listName%2Cnonsense`)
  expect(await page.getByRole('heading', { name: 'Rebrand' }).count()).toBe(0)
  expect(await page.getByRole('button', { name: /^New / }).count()).toBe(0)

  await ask('PUT lists/:listAllId/unpublish', list)
  const uuid = crypto.randomUUID()
  const providerData = { name: 'Client', password: 'open sesame 1' }
  await ask(
    'POST lists/:listAllId/accesses',
    { uuid, roleId: 'readOnlyListUser', provider: 'password', providerData },
    list,
  )
  await page.goto(`${app.url}/unlock/${uuid}?redirect=${encodeURIComponent(path)}`)
  await page.getByLabel('Password', { exact: true }).fill(providerData.password)
  await page.keyboard.press('Enter')
  await showsEntries(page)
  await page.reload()
  await showsEntries(page)
  await page.getByRole('heading', { name: 'Rebrand' }).waitFor()

  const [entry] = await ask('POST lists/:listAllId/entries/filter', {}, list)
  await page.goto(`${app.url}${path}/i/${entry?.uuid}`)
  const fields = page.locator('.tavrik-entry-field')
  await fields.first().waitFor()
  await ask('DELETE lists/:listAllId/accesses/:accessAllId', { ...list, accessAllId: uuid })
  await expect.poll(() => fields.count()).toBe(0)
  // What is open to everybody still is to them.
  await ask('PUT lists/:listAllId/publish', {}, list)
  await page.goto(`${app.url}${path}`)
  await showsEntries(page)
})

test('a browser that can keep nothing is told so', async () => {
  const { app } = await openSample()
  const page = await app.visit('/home', {}, page =>
    page.addInitScript(() => {
      localStorage.setItem('tavrik-sdk-thread', 'page')
      Object.defineProperty(window, 'indexedDB', { value: undefined })
    }),
  )
  await page.getByRole('heading', { name: 'This browser is not supported' }).waitFor()
  expect(await page.getByRole('link').count()).toBe(0)
})

test('on a phone a list slides in, and a finger from the edge pulls it away', async () => {
  const { app, path } = await openSample()
  const page = await app.visit('/home', 'phone')
  const isStill = () =>
    page.waitForFunction(
      () =>
        !document.querySelector('.tavrik-mobile-transition-container--clone, .tavrik-mobile-transition-in-progress'),
    )
  await listLink(page).waitFor()
  await page.waitForFunction(() => getComputedStyle(document.documentElement).overscrollBehaviorX === 'none')
  await page.evaluate(() =>
    document.addEventListener('animationstart', ({ animationName }) => sessionStorage.setItem(animationName, 'ran')),
  )
  await listLink(page).tap()
  await showsEntries(page)
  await isStill()
  expect(await page.evaluate(() => sessionStorage.getItem('tavrik-slide-in-from-the-right'))).toBe('ran')

  const finger = await page.context().newCDPSession(page)
  const touch = (
    type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel',
    ...touchPoints: { x: number; y: number }[]
  ) => finger.send('Input.dispatchTouchEvent', { type, touchPoints })
  for (const [from, down, to, end, isPulled, address] of [
    [25, 0, 380, 'touchEnd', false, `${path}/rebrand`],
    [10, 30, 380, 'touchEnd', false, `${path}/rebrand`],
    [10, 0, 305, 'touchEnd', true, `${path}/rebrand`],
    [10, 0, 380, 'touchCancel', true, `${path}/rebrand`],
    [10, 0, 320, 'touchEnd', true, '/home'],
  ] as const) {
    await touch('touchStart', { x: from, y: 400 })
    for (const x of [from, from + 30, 200, to]) await touch('touchMove', { x, y: 400 + down })
    const pulled = page.locator('.tavrik-mobile-transition--elevate')
    await expect
      .poll(() => pulled.evaluateAll(copies => copies.map(copy => copy.getBoundingClientRect().x)))
      .toEqual(isPulled ? [to - from - 30] : [])
    await touch(end)
    await isStill()
    await arrivesAt(page, address)
  }
  await listLink(page).waitFor()
})
