/*
 * Checks how the client starts when something is in its way: an unknown address, a script that is
 * blocked, gone, silent or unreadable, a newer build, no server; and what a first visit to a list
 * asks for. Where the app has to be disturbed or listened to, that happens through Playwright
 * routes, the app's faults or changed files on disk, and the outcome is read from the page. The
 * last test relies on `bringNewerBuild`, which rewrites a copy of the client while the server runs
 * on it.
 */
import { cp, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { toValue } from '#shared/entries/rules'
import { browser, client, openApp } from './testing'

test('an unknown address leads to the start, and what was blocked on the way can be tried again', async () => {
  const app = await openApp()
  const lost = await app.visit('/nowhere/at-all')
  await lost.waitForURL(url => url.pathname === '/home')

  const blocked = /profile-page/
  const page = await app.visit('/profile', {}, page => page.route(blocked, route => route.abort()))
  await page.getByText('Not available offline').waitFor()
  // Nothing is pressed or reloaded after this: `inputValue` waits for the field, so the page has
  // to fetch the script again by itself.
  await page.unroute(blocked)
  expect(await page.getByLabel('Full name').inputValue()).toBe('Mara Lindqvist')
})

test('a page whose script an update has taken away comes once more by itself, and says so where that does not help', async () => {
  const app = await openApp()
  let visits = 0
  // `times` is how many answers are spoilt. After that the route steps aside and the page comes as
  // the server sends it.
  const visitAfterUpdate = (times: number) =>
    app.visit('/profile', {}, page =>
      page.route(
        /\/profile$/,
        async route => {
          visits++
          const response = await route.fetch()
          const html = await response.text()
          await route.fulfill({
            response,
            body: html.replace(/(<script type="module"[^>]* src=")[^"]+/, '$1/assets/gone.js'),
          })
        },
        { times },
      ),
    )
  const page = await visitAfterUpdate(1)
  await page.getByLabel('Full name').waitFor()

  visits = 0
  const stuck = await visitAfterUpdate(5)
  await stuck.getByRole('link', { name: 'Try again' }).waitFor()
  // Five spoilt answers were ready, so 2 means one visit and one reload, and then the page gave
  // up. A page that kept reloading would count further.
  expect(visits).toBe(2)
})

test('a page kept on the device shows that it loads when its script does not come: it stayed blank', async () => {
  const app = await openApp()
  const page = await (await browser.newContext()).newPage()
  onTestFinished(() => page.context().close())
  // The handler never answers, so the scripts neither arrive nor fail. Aborting them would test an
  // error instead of a wait.
  await page.route(/\/assets\/.+\.js$/, () => {})
  await page.route(app.url, async route => {
    const response = await route.fetch()
    // `$&` puts back what was matched, so only the attribute is added. With it a browser may hold
    // back painting until the script is there.
    const body = (await response.text()).replace('<script type="module"', '$& blocking="render"')
    await route.fulfill({ response, body })
  })
  // The load event would wait for the scripts that never come, so the first bytes have to do.
  await page.goto(app.url, { waitUntil: 'commit' })
  // Polls by the clock: the default waits for animation frames, which may not come while painting
  // is held back.
  await page.waitForFunction(() => performance.getEntriesByType('paint').length > 0, undefined, { polling: 100 })
  await page.getByRole('progressbar', { name: 'Loading' }).waitFor()
})

test('whose browser is too old for the program reads so, in their language', async () => {
  const app = await openApp()
  const context = await browser.newContext({ locale: 'de' })
  onTestFinished(() => context.close())
  const page = await context.newPage()
  // Ends in the middle of a class, so no browser can parse it, just as an old one fails on syntax
  // that it doesn't know.
  const body = 'class Newer { static { this.isKnown'
  await page.route(/\/assets\/.+\.js$/, route => route.fulfill({ contentType: 'text/javascript', body }))
  await page.goto(app.url)
  await page.getByText('Dieser Browser ist zu alt').waitFor()
  await page.getByRole('link', { name: 'Erneut versuchen' }).waitFor()
})

test('a first visit asks once for what a list begins with, before its screen is there', async () => {
  const app = await openApp()
  const ask = app.signIn()
  const { id: workspaceAllId } = await ask('POST workspaces', { name: 'Team' })
  const list = await ask('POST workspaces/:workspaceAllId/lists', { name: 'Fruit' }, { workspaceAllId })
  const listAllId = list.id
  const title = (await ask('GET lists/:listAllId/elements', { listAllId })).find(({ isPrimary }) => isPrimary)
  await ask('POST lists/:listAllId/entries', toValue(`${title?.uuid}_text`, 'Pears'), { listAllId })

  const asked: string[] = []
  // Only listens: it notes each request and answers false to all, so that none is lost.
  app.faults.loseEach(request => {
    asked.push(request)
    return false
  })
  const page = await app.visit(`/c/${list.shortId}`)
  await page.getByText('Pears').first().waitFor()
  const preferred = 'GET users/me/lists/:listAllId/views/preferred'
  const entries = 'POST lists/:listAllId/entries/filter'
  // The screen itself asks for the views that it offers.
  const views = 'GET users/me/lists/:listAllId/views'
  // The exact list proves the order and that neither was asked twice.
  expect(asked.filter(request => request === preferred || request === entries)).toEqual([preferred, entries])
  // Fails too if the views are never asked for, since `indexOf` then gives -1.
  expect(asked.indexOf(entries)).toBeLessThan(asked.indexOf(views))
})

test('a newer build opens with the next page, also without the server, and open pages keep the files of theirs', async () => {
  // A copy, since its files are renamed below while other tests use the built client.
  const folder = await mkdtemp(join(tmpdir(), 'tavrik-client-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  // Without the packed copies, which would stay those of the old build.
  await cp(client, folder, { recursive: true, filter: path => !/\.(br|gz)$/.test(path) })
  const app = await openApp({ client: folder })
  const page = await app.visit('/profile', { withServiceWorker: true })
  await page.getByLabel('Full name').click()
  await page.evaluate(async () => void (await navigator.serviceWorker.ready))
  await page.reload()
  // Counts as a touch after the reload, so this page has to stay with the old build.
  await page.getByLabel('Full name').click()

  // Not any: of fonts and languages the device keeps those that it needs.
  const oldFile = (await readdir(join(folder, 'assets'))).find(name => /^start-.*\.js$/.test(name))
  await bringNewerBuild(folder)
  const next = await page.context().newPage()
  let visits = 0
  next.on('request', request => {
    if (request.isNavigationRequest()) visits++
  })
  await next.goto(`${app.url}/profile`, { waitUntil: 'commit' })
  // Nobody has touched it, so it changes over by itself. Asking it anything would count as a touch.
  await expect.poll(() => visits).toBe(2)
  await expect.poll(() => next.title()).toBe('Newer')
  expect(await page.title()).toBe('Tavrik')
  // Asked from the test, this goes straight to the server, which has lost the old name. The same
  // file asked for in the open page, below, comes from what the device keeps.
  expect((await fetch(`${app.url}/assets/${oldFile}`)).status).toBe(404)
  expect(await page.evaluate(async file => (await fetch(`/assets/${file}`)).status, oldFile)).toBe(200)

  app.faults.cut(true)
  await next.reload()
  expect(await next.title()).toBe('Newer')
  await next.getByRole('heading', { name: 'Profile' }).waitFor()
})

/** The same code under new names, as if something in every file had changed. */
async function bringNewerBuild(folder: string): Promise<void> {
  const assets = join(folder, 'assets')
  const names = await readdir(assets)
  const version = /["'`]([0-9a-f]{8})["'`]/.exec(await readFile(join(folder, 'service-worker.js'), 'utf8'))?.[1] ?? ''
  // Turns the hash around: `start-abcd1234.js` becomes `start-4321dcba.js`. A name without such a
  // hash stays as it is.
  const newer = (name: string) => name.replace(/-([\w-]{8})\./, (_, hash) => `-${[...hash].reverse().join('')}.`)
  const known = new Set(names)
  async function renew(path: string): Promise<void> {
    const old = await readFile(path, 'utf8')
    // Slashes and quotes end a match, so in `/assets/start-abcd1234.js` the file name is looked up
    // alone. Words that name no file stay.
    const text = old.replace(/[\w~.-]+/g, name => (known.has(name) ? newer(name) : name))
    await writeFile(path, text.replace('<title>Tavrik<', '<title>Newer<').replaceAll(version, 'newer'))
  }
  for (const name of names) {
    // Only text is rewritten, since reading a font as UTF-8 would spoil it, but each file is
    // renamed. Rewriting comes first, as it still uses the old path.
    if (/\.(js|css|json)$/.test(name)) await renew(join(assets, name))
    await rename(join(assets, name), join(assets, newer(name)))
  }
  // After the assets, so that the page never names files that don't exist yet.
  await renew(join(folder, 'index.html'))
  // Last: an open page looks for a newer worker at any time, and would fetch files that are not there yet.
  await renew(join(folder, 'service-worker.js'))
}
