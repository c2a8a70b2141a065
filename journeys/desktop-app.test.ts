/** The page inside a desktop app that exists in memory: its menus, badge, links, downloads and sign-in. */
import type { Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { createUUID } from '#shared/utils/random'
import { makeVirtualDesktop, type VirtualDesktop } from '../client/shell/desktop/virtual-desktop'
import { startProvider } from '../server/identity/testing-provider'
import { openSite } from '../server/links/testing'
import { accountMenu, makeList, press, reads, withGlobals } from './account-steps'
import { browser, maxTestWaitMs, openApp } from './testing'

/**
 * This variable lives in the browser's page, where the init script sets it. Code here reaches it
 * through callbacks of `page.evaluate`, not directly.
 */
declare global {
  var virtualDesktop: VirtualDesktop
}

/**
 * Has to run before the page is first loaded, since the route and the init script take effect on
 * loading.
 */
async function putIntoDesktop(page: Page, system: 'macos' | 'windows'): Promise<void> {
  // Paths with a dot or below `/api/` aren't caught: `/home` is, `/main.js` isn't. Of those
  // caught, documents get the globals and other requests go on as they are.
  await page.route(
    url => !url.pathname.includes('.') && !url.pathname.startsWith('/api/'),
    route =>
      route.request().resourceType() === 'document'
        ? withGlobals(route, { marketingUrl: 'https://site.example' })
        : route.continue(),
  )
  // The function's source text is pasted into the script and run in the page, so
  // `makeVirtualDesktop` can't use imports or variables from outside its own body.
  await page.addInitScript(
    `virtualDesktop = (${makeVirtualDesktop})('${system}'); tavrikDesktopShell = virtualDesktop.shell`,
  )
}
const entriesOf = (page: Page) => page.evaluate(() => virtualDesktop.getEntries())
const choose = (page: Page, path: string) => page.evaluate(path => virtualDesktop.press(path), path)
/** All since it was last asked, once that many are there. */
async function takeOpened(page: Page, count = 1): Promise<string[]> {
  // The number has to match exactly, so a link that was opened twice fails here as well.
  await expect.poll(() => page.evaluate(() => virtualDesktop.seen.opened.length)).toBe(count)
  // `splice(0)` returns the links and empties the array in one step, so the next call counts from
  // zero.
  return page.evaluate(() => virtualDesktop.seen.opened.splice(0))
}

test('every entry of the menus does its work, and the badge follows what is new', async () => {
  const app = await openApp()
  const { ask, list } = await makeList(app)
  const jonas = app.signIn(app.signInSample('jonas'))
  const place = { listAllId: list.id }
  await ask(
    'POST lists/:listAllId/accesses',
    { uuid: createUUID(), userUUID: (await jonas('GET auth/currentuser')).uuid },
    place,
  )
  // What the sample data left unread is settled first, so that the badge can start at 0 and a
  // single message makes it 1.
  await ask('PUT users/me/notifications', { where: {}, update: { isRead: true, isNew: false } })
  const page = await app.visit('/home', {}, page => putIntoDesktop(page, 'macos'))
  await expect.poll(() => entriesOf(page)).toContain('Lists / Team / Harbour')

  const isThere = (selector: string) => page.locator(selector).first().waitFor()
  const closeDialog = async () => {
    await page.keyboard.press('Escape')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
  }
  const shows = (title: string) => expect.poll(() => page.title()).toBe(title)
  // Returns a function, so that the table below runs nothing while it is built. `leadsTo(7)`
  // expects one link that ends in `?page_id=7`, on the address that `putIntoDesktop` sets.
  const leadsTo = (page_id: number) => async () =>
    expect(await takeOpened(page)).toEqual([`https://site.example/en/?page_id=${page_id}`])
  // The order of the keys is the order of the steps. Harbour is opened from Home, so Back shows
  // Home and Forward shows Harbour again. The steps that open a dialog close it, or it would be in
  // the way of the next one.
  const steps: Record<string, () => Promise<unknown>> = {
    'Tavrik / Settings': () => page.getByLabel('Full name').waitFor().then(closeDialog),
    'File / New window': () =>
      expect.poll(() => page.evaluate(() => virtualDesktop.seen.windows)).toEqual(['/', '/login']),
    'File / Search': () => isThere('[role=dialog] input').then(closeDialog),
    'File / New entry': () => isThere('[role=dialog]').then(closeDialog),
    'Lists / Team / Harbour': () => shows('Harbour'),
    'Go / Back': () => shows('Home'),
    'Go / Forward': () => shows('Harbour'),
    'Go / Home': () => shows('Home'),
    'Help / Tutorials': leadsTo(7),
    'Help / Integrations': leadsTo(4),
    'Help / Privacy policy': leadsTo(5),
    'Help / About us': async () => expect(await takeOpened(page)).toEqual([`${app.url}/about-us`]),
  }
  const otherLists = /^Lists \/ (?!Team)/
  // An entry without a step, or a step without an entry, fails here. Signing out is named apart
  // because it ends the session and has to wait until the end.
  await expect
    .poll(async () => (await entriesOf(page)).filter(path => !otherLists.test(path)).sort())
    .toEqual([...Object.keys(steps), 'File / Sign out'].sort())
  for (const [path, proveIt] of Object.entries(steps)) {
    await choose(page, path)
    await proveIt()
  }

  const badge = () => page.evaluate(() => virtualDesktop.seen.badge)
  await expect.poll(badge).toBe(0)
  await jonas('POST users/me/lists/:listAllId/activities', { message: 'Tea, @mara?' }, place)
  await expect.poll(badge).toBe(1)
  // The list is made behind the page's back, and the menu has to take it up without a reload.
  await ask('POST workspaces/:workspaceAllId/lists', { name: 'Lighthouse' }, { workspaceAllId: list.workspaceId })
  await expect.poll(() => entriesOf(page)).toContain('Lists / Team / Lighthouse')

  await choose(page, 'File / Sign out')
  await page.getByRole('heading', { name: 'Sign in' }).waitFor()
  // Once the menus of somebody signed out are there, nothing of the File and Lists menus may be
  // left.
  await expect.poll(() => entriesOf(page)).toEqual(expect.arrayContaining(['Go / Back', 'Help / Tutorials']))
  await expect.poll(async () => (await entriesOf(page)).filter(path => /^(File|Lists)/.test(path))).toEqual([])
  await expect.poll(badge).toBe(0)
})

test('links to other sites leave the app where it is, and no file gets out of the folder of downloads', async () => {
  const app = await openApp()
  const { ask, list } = await makeList(app)
  const uuid = createUUID()
  const place = { listAllId: list.id }
  await ask('POST lists/:listAllId/entries', { uuid }, place)
  const field = (await ask('GET lists/:listAllId/elements', place)).find(({ resourceRole }) => resourceRole === 'files')
  const body = new FormData()
  body.set('file', new File(['Milk'], '../order.txt', { type: 'text/plain' }))
  // No content type is set here: `fetch` adds it for a `FormData` body, along with the boundary
  // that the server needs to read the parts.
  await fetch(`${app.url}/api/v1/lists/${list.id}/entries/${uuid}/elements/${field?.id}/files`, {
    method: 'POST',
    headers: { authorization: `Bearer ${app.signInSample()}` },
    body,
  })
  const page = await app.visit('/home', {}, page => putIntoDesktop(page, 'windows'))
  await accountMenu(page).waitFor()
  // Tries three ways out: a plain click on a link, a click whose event stops at the link and so
  // never bubbles up to the document, and a change of `location` without any link.
  await page.evaluate(() => {
    const link = Object.assign(document.createElement('a'), { href: 'https://elsewhere.example/a' })
    document.body.append(link)
    link.click()
    link.addEventListener('click', event => event.stopPropagation())
    link.href = 'https://elsewhere.example/b'
    link.click()
    link.remove()
    location.assign('https://elsewhere.example/c')
  })
  expect(await takeOpened(page, 3)).toEqual(['a', 'b', 'c'].map(path => `https://elsewhere.example/${path}`))
  // All three were handed to the system, and the page itself hasn't moved.
  expect(page.url()).toBe(`${app.url}/home`)

  await page.goto(`${app.url}/c/${list.shortId}/i/${uuid}`)
  // Waits until the menu is gone, so that a second download doesn't meet the menu of the first.
  const download = async () => {
    await page.getByRole('button', { name: 'More about ../order.txt' }).click()
    const menu = page.getByRole('menu')
    await menu.getByText('Download').click()
    await menu.waitFor({ state: 'hidden' })
  }
  const files = () => page.evaluate(() => Object.keys(virtualDesktop.seen.files))

  const isFile = (url: URL) => url.pathname.includes('/files/')
  // The first try loses its connection, which must give a message and leave no file. The route is
  // taken away before the second try.
  await page.route(isFile, route => route.abort('connectionreset'))
  await download()
  await reads(page, 'The file was not downloaded')
  expect(await files()).toEqual([])
  await page.unroute(isFile)
  await download()
  await reads(page, 'The file is downloaded')
  // The slash has become an underscore, so `../order.txt` is one name inside the folder and no
  // longer a step out of it.
  expect(await files()).toEqual(['/downloads/.._order.txt'])
})

test('whoever has an account elsewhere signs in through the browser of the system', async () => {
  const app = await openApp()
  const site = await startProvider(app.url)
  site.visitor = { id: 'lea', email: 'lea@example.org', name: 'Lea Braun' }
  let answer = ''
  const waitingAt = await openSite(({ url = '' }, response) => {
    // `||=` keeps the first query that arrives, so a further request of the browser, such as one
    // for an icon, can't replace it. The base is needed because a request's `url` is only a path.
    answer ||= new URL(url, app.url).search
    response.end('You are signed in')
  })
  const page = await app.visitAs(undefined, '/login', {}, async page => {
    await putIntoDesktop(page, 'macos')
    // On a slow line nobody can press a button before the app knows that it isn't in a browser.
    await page.route(/desktop-module/, route => void setTimeout(() => route.continue(), 1000))
  })
  // The page is told the address of the waiting site instead of starting a server of its own. This
  // has to happen before the button is pressed.
  await page.evaluate(address => {
    virtualDesktop.shell.startOAuthServer = async () => address
  }, `${waitingAt}/login`)
  await press(page, 'Continue with Google')
  const [begin = ''] = await takeOpened(page)
  expect(page.url()).toBe(`${app.url}/login`)

  // A context of its own shares no cookies with the page, as the system's browser shares none with
  // the app.
  const systemBrowser = await browser.newContext()
  systemBrowser.setDefaultTimeout(maxTestWaitMs)
  onTestFinished(() => systemBrowser.close())
  /** The app opens where the system's browser has ended. */
  async function comeBack(begin: string) {
    // Emptied first, since `||=` would otherwise keep the query of the round before.
    answer = ''
    await (await systemBrowser.newPage()).goto(begin)
    expect(answer).toContain('code=')
    await page.goto(`${app.url}/login${answer}`)
  }
  // Somebody else's way ends in a link that lets in nobody but them.
  const [refused] = await Promise.all([
    page.waitForResponse(/login\/code/),
    comeBack(begin.replace(/(?<=appSecretHash=)[^&]+/, 'a'.repeat(43))),
  ])
  // The link carried 43 times `a` in place of the hash that belongs to this page, so the code that
  // came back doesn't let this page in. The wait for the response starts along with `comeBack`, or
  // a quick answer could be missed.
  expect(refused.ok()).toBe(false)
  await page.getByText('used already').waitFor()

  // The same link with its own hash still works after the refused try.
  await comeBack(begin)
  // Until somebody is signed in, `?.` gives undefined and the poll goes on.
  await expect.poll(() => page.evaluate(async () => (await tavrik.currentUser().load())?.fullname)).toBe('Lea Braun')
})
